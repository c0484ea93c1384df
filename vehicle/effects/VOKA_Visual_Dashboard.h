#pragma once
#include "vehicle/core/VOKA_Component.h"

// Needles and steering wheel inside the vehicle.
class VOKA_Visual_Dashboard : public VOKA_Component {
public:
    FIELDS(VOKA_Component)
};
