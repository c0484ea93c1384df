#pragma once
#include "game/missions/ATARV_MultiplayerMissionBase.h"

// Be the first of the racers.
class TARV_MissionObjective_Race_MP : public ATARV_MultiplayerMissionBase {
    FIELDS(ATARV_MultiplayerMissionBase)

protected:
    void OnMissionRestart() override {}
};
