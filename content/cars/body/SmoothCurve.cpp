#include "content/cars/body/SmoothCurve.h"
#include <algorithm>

namespace {
struct Knot {
    float x, y, bend; // bend = second derivative
};

// The natural cubic spline: bends from a tridiagonal system, solved in place.
void SetBends(std::vector<Knot>& knots)
{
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
} // namespace

SmoothCurve::SmoothCurve(const Points& points)
{
    std::vector<Knot> knots;
    for (const auto& p : points) knots.push_back({p[0], p[1], 0});
    std::sort(knots.begin(), knots.end(), [](const Knot& a, const Knot& b) { return a.x < b.x; });
    knots.erase(std::unique(knots.begin(), knots.end(), [](const Knot& a, const Knot& b) { return a.x == b.x; }),
                knots.end());
    if (knots.size() < 2) {
        places.assign(2, {knots.empty() ? 0 : knots[0].y, 0});
        return;
    }
    SetBends(knots);

    constexpr int count = 64;
    first = knots.front().x;
    spacing = (knots.back().x - first) / count;
    size_t i = 0;
    for (int k = 0; k <= count; ++k) {
        const float x = first + spacing * float(k);
        while (i + 2 < knots.size() && x > knots[i + 1].x) ++i;
        const Knot &a = knots[i], &b = knots[i + 1];
        const float width = b.x - a.x, s = (x - a.x) / width, r = 1 - s;
        places.push_back({r * a.y + s * b.y + ((r * r * r - r) * a.bend + (s * s * s - s) * b.bend) * width * width / 6,
                          (b.y - a.y) / width + ((1 - 3 * r * r) * a.bend + (3 * s * s - 1) * b.bend) * width / 6});
    }
}

float SmoothCurve::At(float x) const
{
    const float at = (x - first) / spacing;
    if (at <= 0) return places.front().value + at * spacing * places.front().slope;
    const size_t i = size_t(at);
    if (i + 1 >= places.size())
        return places.back().value + (at - float(places.size() - 1)) * spacing * places.back().slope;
    const Place &a = places[i], &b = places[i + 1];
    const float s = at - float(i), r = 1 - s;
    return r * r * ((1 + 2 * s) * a.value + s * spacing * a.slope) +
           s * s * ((1 + 2 * r) * b.value - r * spacing * b.slope);
}
