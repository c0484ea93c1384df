#pragma once
#include "content/cars/body/BodyData.h"

// A smooth line through points given by rising x; it goes on straight beyond its ends.
class SmoothCurve {
public:
    explicit SmoothCurve(const Points& points);
    float At(float x) const;

private:
    struct Place {
        float value, slope;
    };
    std::vector<Place> places; // evenly spaced
    float first = 0, spacing = 1;
};
