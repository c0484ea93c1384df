#pragma once
#include "vehicle/core/VOKA_Component.h"

// What damage does to the drive: less torque, heat, fire, crooked steering, leaking tyres.
class VOKA_DamageMechanics : public VOKA_Component {
public:
    static constexpr int executionOrder = -8;

    FIELDS(VOKA_Component)
};
