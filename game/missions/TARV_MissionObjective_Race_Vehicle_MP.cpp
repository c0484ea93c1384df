#include "game/missions/TARV_MissionObjective_Race_Vehicle_MP.h"
#include "game/core/TARV.h"
#include "game/missions/MissionCars.h"

void TARV_MissionObjective_Race_Vehicle_MP::Enabled()
{
    ATARV_Vehicle::Enabled();
    if (enableInMultiplayer || !TARV::IsMultiplayer()) return HoldMissionCar(*this);
    TARV::DebugLog("AI racer " + node->name + " is disabled for multiplayer mode. Deactivating...");
    Run(LeaveAfterAFrame());
}

Routine TARV_MissionObjective_Race_Vehicle_MP::LeaveAfterAFrame()
{
    co_await NextFrame();
    node->SetActive(false);
}

void TARV_MissionObjective_Race_Vehicle_MP::SetDefaults() { AddMissionCarBinding(*node); }
