#pragma once
#include "engine/math/Vec.h"
#include <vector>

class VOKA_AIWaypointsContainer;

// The way that an AI driver takes along his waypoints, from some metres behind him on. Places on it are told by how far
// along it they lie, and how far to its right.
class DrivenWay {
public:
    struct Place {
        float along = 0, aside = 0; // m
        Vec3 right;
    };

    DrivenWay();
    void Follow(const VOKA_AIWaypointsContainer& path, int nextWaypoint, float behind, float ahead);
    bool IsKnown() const { return points.size() > 1; }
    float Total() const { return length; } // m
    Place Locate(Vec3 point) const;
    Vec3 At(float along, float aside) const;
    float Cut(float along) const; // m to the right of his waypoints, at which he drives: on the inner side of bends

private:
    struct Spot {
        size_t point;
        float beyond; // m
    };
    Spot Find(float along) const;
    void CutBends();

    std::vector<Vec3> points;
    std::vector<float> cuts;
    float length = 0;
};
