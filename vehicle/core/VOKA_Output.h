#pragma once
#include "engine/core/Event.h"

// Torque on its way from the engine to the wheels.
struct VOKA_Output {
    float NM = 0;  // N·m
    float RPM = 0; // carried along, not written by the engine
};

// Its listeners are set while a vehicle is built: engine to clutch, clutch to gearbox, gearbox to every differential,
// each to ReceiveOutput. They only store the value, so a change reaches the wheels within the same step.
using VOKA_Event_Output = Event<const VOKA_Output&>;
