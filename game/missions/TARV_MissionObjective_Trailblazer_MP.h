#pragma once
#include "game/missions/ATARV_MultiplayerMissionBase.h"

// Knock over the most obstacles.
class TARV_MissionObjective_Trailblazer_MP : public ATARV_MultiplayerMissionBase {
    FIELDS(ATARV_MultiplayerMissionBase)
};
