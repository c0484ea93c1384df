#pragma once
// Curves and colour gradients that people draw by a few keys. Values: copies never share keys.
#include "engine/math/Vec.h"

#include <vector>

struct CurveKey {
    float time = 0, value = 0;
    float inTangent = 0, outTangent = 0; // slope, value per time; 0 = flat
};

class Curve {
public:
    std::vector<CurveKey> keys;        // sorted by time
    int wrapBefore = 0, wrapAfter = 0; // stored only

    float At(float time) const; // the end value outside, 0 without keys
    void Add(CurveKey key);     // in its place by time
    void SmoothTangents();      // both tangents = mean slope to the neighbours
    static Curve Line(float t0, float v0, float t1, float v1);
};

struct GradientColour {
    float time = 0; // 0..1
    Colour colour;
};

struct GradientAlpha {
    float time = 0; // 0..1
    float alpha = 1;
};

class Gradient {
public:
    std::vector<GradientColour> colours; // sorted by time; white without any
    std::vector<GradientAlpha> alphas;   // sorted by time; 1 without any

    Colour At(float time) const; // straight between the keys, the end value outside
};
