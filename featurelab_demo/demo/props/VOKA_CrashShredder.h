#pragma once
#include "featurelab_demo/demo/props/HingedHazard.h"

// Spins on its hinge.
class VOKA_CrashShredder : public HingedHazard {
public:
    Vec3 direction;  // about its own axes
    float force = 1; // rad/s²

    void PhysicsStep() override;

    FIELDS(HingedHazard, direction, force)
};
