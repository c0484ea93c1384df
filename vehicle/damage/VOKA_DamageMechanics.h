#pragma once
#include "vehicle/core/VOKA_Component.h"
#include "vehicle/damage/VOKA_DamageZone.h"

// What damage does to the drive: less torque, heat, fire, crooked steering, leaking tyres.
class VOKA_DamageMechanics : public VOKA_Component {
public:
    static constexpr int executionOrder = -8;

    VOKA_DamageZone engineZone = VOKA_DamageZone::Front; // its health stands for the engine

    bool IsOnFire() const { return false; }
    float EngineHeat01() const { return 0; }

    FIELDS(VOKA_Component, engineZone)
};
