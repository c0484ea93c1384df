#pragma once
#include "vehicle/core/VOKA_Component.h"

// Holds the camera mounts on a vehicle.
class VOKA_Exterior_Cameras : public VOKA_Component {
public:
    FIELDS(VOKA_Component)
};
