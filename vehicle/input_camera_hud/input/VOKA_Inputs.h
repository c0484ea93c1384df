#pragma once
#include "engine/core/Fields.h"
#include "engine/math/Vec.h"

// What a driver does. Whoever drives a vehicle hands in one of these; it is shared, never copied.
struct VOKA_Inputs {
    float throttleInput = 0; // 0..1
    float brakeInput = 0;
    float steerInput = 0; // -1 left .. 1 right
    float handbrakeInput = 0;
    float clutchInput = 0;
    float nosInput = 0;
    Vec2 mouseInput; // look input of the camera

    void Clear() { *this = {}; }

    FIELDS(void, throttleInput, brakeInput, steerInput, handbrakeInput, clutchInput, nosInput, mouseInput)
};
