#pragma once
#include "game/core/ATARV_Vehicle.h"

// A racer that the game drives. It waits without control until its race sets it off.
class TARV_MissionObjective_Race_Vehicle_MP : public ATARV_Vehicle {
public:
    bool enableInMultiplayer = true;

    void Enabled() override
    {
        ATARV_Vehicle::Enabled();
        SetControlWithLock(false);
    }
    void Disabled() override { UnlockControl(); }

    FIELDS(ATARV_Vehicle, enableInMultiplayer)
};
