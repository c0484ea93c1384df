#pragma once
#include "game/missions/ATARV_MultiplayerMissionBase.h"

// Stop the suspect's car.
class TARV_MissionObjective_Pursuit_MP : public ATARV_MultiplayerMissionBase {
    FIELDS(ATARV_MultiplayerMissionBase)

protected:
    void OnMissionRestart() override {}
};
