#include "content/cars/body/SmoothCurve.h"
#include <algorithm>

SmoothCurve::SmoothCurve(const Points& points)
{
    for (const auto& p : points) knots.push_back({p[0], p[1], 0});
    std::sort(knots.begin(), knots.end(), [](const Knot& a, const Knot& b) { return a.x < b.x; });
    if (knots.empty()) knots.push_back({});

    // The natural cubic spline: bends from a tridiagonal system, solved in place.
    const size_t count = knots.size();
    std::vector<float> factor(count), value(count);
    for (size_t i = 1; i + 1 < count; ++i) {
        const float before = knots[i].x - knots[i - 1].x, after = knots[i + 1].x - knots[i].x;
        const float pivot = 2 * (before + after) - before * factor[i - 1];
        const float turn = (knots[i + 1].y - knots[i].y) / after - (knots[i].y - knots[i - 1].y) / before;
        factor[i] = after / pivot;
        value[i] = (6 * turn - before * value[i - 1]) / pivot;
    }
    for (size_t i = count - 1; i-- > 1;) knots[i].bend = value[i] - factor[i] * knots[i + 1].bend;
}

float SmoothCurve::At(float x) const
{
    const size_t last = knots.size() - 1;
    if (last == 0) return knots[0].y;
    size_t i = 0;
    while (i + 1 < last && x > knots[i + 1].x) ++i;
    const Knot &a = knots[i], &b = knots[i + 1];
    const float width = b.x - a.x, rise = (b.y - a.y) / width;
    if (x < a.x) return a.y + (x - a.x) * (rise - b.bend * width / 6);
    if (x > b.x) return b.y + (x - b.x) * (rise + a.bend * width / 6);
    const float s = (x - a.x) / width, r = 1 - s;
    return r * a.y + s * b.y + ((r * r * r - r) * a.bend + (s * s * s - s) * b.bend) * width * width / 6;
}
