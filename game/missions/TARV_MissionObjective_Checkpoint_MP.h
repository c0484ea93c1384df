#pragma once
#include "game/missions/ATARV_MultiplayerMissionBase.h"

// Drive through all gates.
class TARV_MissionObjective_Checkpoint_MP : public ATARV_MultiplayerMissionBase {
    FIELDS(ATARV_MultiplayerMissionBase)
};
