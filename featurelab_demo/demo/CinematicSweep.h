#pragma once
#include "engine/core/Component.h"
#include "engine/core/Fields.h"

// The animation of the cinematic camera: its pivot swings round the car, rises and sinks, and the lens zooms. Sits on
// that pivot, beside a VOKA_FOVForCinematicCamera.
class CinematicSweep : public Component {
public:
    float period = 16; // s
    float swing = 65;  // degrees to each side

    void Frame() override;

    FIELDS(Component, period, swing)
};
