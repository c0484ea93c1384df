#pragma once
#include "featurelab_demo/demo/props/HingedHazard.h"

// Goes up and down along its own up axis.
class VOKA_CrashPress : public HingedHazard {
public:
    float length = 1; // m/s², at most
    float speed = 1;  // rad/s, of the stroke

    void PhysicsStep() override;

    FIELDS(HingedHazard, length, speed)
};
