#pragma once
#include "vehicle/core/VOKA_Component.h"

// Marks a siren that the car can show.
class VOKA_VehicleUpgrade_Siren : public VOKA_Component {
public:
    FIELDS(VOKA_Component)
};
