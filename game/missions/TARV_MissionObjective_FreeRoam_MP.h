#pragma once
#include "game/missions/ATARV_Mission.h"

// Just driving: nothing to reach, no end. The mission that counts while there is no other.
class TARV_MissionObjective_FreeRoam_MP : public ATARV_Mission {
    FIELDS(ATARV_Mission)
};
