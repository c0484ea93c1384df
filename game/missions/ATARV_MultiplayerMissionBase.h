#pragma once
#include "game/missions/ATARV_Mission.h"
#include <map>

class TARV_Player;

// Base of the missions that also run online: who takes part, from which place.
class ATARV_MultiplayerMissionBase : public ATARV_Mission {
public:
    int minPlayersForMission = 2, maxPlayersForMission = 4; // online
    std::map<int, int> playerSpawnAssignments;              // place by actor number
    std::vector<Ref<TARV_Player>> missionPlayers;           // cars of those who take part
    bool missionEnded = false, missionCompleted = false, missionStarted = false;
    float localRemainingTime = -1;                          // s; -1 no limit

    FIELDS(ATARV_Mission, minPlayersForMission, maxPlayersForMission)
};
