#pragma once
#include "engine/core/Fields.h"
#include "engine/core/Object.h"

// What a collider is made of. Compared by identity too: it names the ground under a wheel.
// A pair takes the mean friction and the larger bounce.
class SurfaceMaterial : public Asset {
public:
    float friction = 0.6f; // 0 ice, 1 rubber
    float bounce = 0;      // 0..1, share of the speed that comes back

    FIELDS(Asset, friction, bounce)
};
