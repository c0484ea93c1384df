#pragma once
#include "vehicle/core/VOKA_Component.h"

// Raises the vehicle's top speed.
class VOKA_VehicleUpgrade_Speed : public VOKA_Component {
public:
    float defMaxSpeed = 0; // km/h, of the vehicle as built; 0 until the engine has told it

    FIELDS(VOKA_Component, defMaxSpeed)
};
