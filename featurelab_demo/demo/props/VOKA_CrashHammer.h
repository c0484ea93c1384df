#pragma once
#include "featurelab_demo/demo/props/HingedHazard.h"

// Swings to and fro on its hinge.
class VOKA_CrashHammer : public HingedHazard {
public:
    Vec3 torque;      // m/s² along its own axes
    float length = 1; // factor on it
    float speed = 1;  // rad/s, of the swing

    void Started() override;
    void PhysicsStep() override;

    FIELDS(HingedHazard, torque, length, speed)
};
