#include "engine/math/Curve.h"

#include "engine/math/Numbers.h"

#include <algorithm>

// The first key that lies after the time; with several keys at one time the last of them counts.
template<class Key> static size_t After(const std::vector<Key>& keys, float time)
{
    const auto later =
        std::upper_bound(keys.begin(), keys.end(), time, [](float t, const Key& key) { return t < key.time; });
    return static_cast<size_t>(later - keys.begin());
}

float Curve::At(float time) const
{
    if (keys.empty()) return 0;
    const size_t next = After(keys, time);
    if (next == 0) return keys.front().value;
    if (next == keys.size()) return keys.back().value;
    const CurveKey &a = keys[next - 1], &b = keys[next];
    const float length = b.time - a.time;
    const float s = (time - a.time) / length, s2 = s * s, s3 = s2 * s;
    return (2 * s3 - 3 * s2 + 1) * a.value + (s3 - 2 * s2 + s) * a.outTangent * length + (3 * s2 - 2 * s3) * b.value +
           (s3 - s2) * b.inTangent * length;
}

void Curve::Add(CurveKey key) { keys.insert(keys.begin() + static_cast<long>(After(keys, key.time)), key); }

static float Slope(const CurveKey& a, const CurveKey& b)
{
    return b.time > a.time ? (b.value - a.value) / (b.time - a.time) : 0.f;
}

void Curve::SmoothTangents()
{
    for (size_t i = 0; i < keys.size(); i++) {
        const bool first = i == 0, last = i + 1 == keys.size();
        float slope = 0;
        if (!first) slope += Slope(keys[i - 1], keys[i]);
        if (!last) slope += Slope(keys[i], keys[i + 1]);
        if (!first && !last) slope *= 0.5f;
        keys[i].inTangent = keys[i].outTangent = slope;
    }
}

Curve Curve::Line(float t0, float v0, float t1, float v1)
{
    const float slope = t1 != t0 ? (v1 - v0) / (t1 - t0) : 0.f;
    Curve line;
    line.Add({t0, v0, slope, slope});
    line.Add({t1, v1, slope, slope});
    return line;
}

Colour Gradient::At(float time) const
{
    Colour result;
    if (!colours.empty()) {
        const size_t next = After(colours, time);
        if (next == 0) result = colours.front().colour;
        else if (next == colours.size()) result = colours.back().colour;
        else {
            const GradientColour &a = colours[next - 1], &b = colours[next];
            result = Lerp(a.colour, b.colour, InverseLerp(a.time, b.time, time));
        }
    }
    result.a = 1;
    if (!alphas.empty()) {
        const size_t next = After(alphas, time);
        if (next == 0) result.a = alphas.front().alpha;
        else if (next == alphas.size()) result.a = alphas.back().alpha;
        else {
            const GradientAlpha &a = alphas[next - 1], &b = alphas[next];
            result.a = Lerp(a.alpha, b.alpha, InverseLerp(a.time, b.time, time));
        }
    }
    return result;
}
