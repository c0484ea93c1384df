#pragma once
#include "game/core/ATARV_Component.h"
#include <string>

class ATARV_Mission;

// The sign in the world where a mission starts.
class TARV_Marker_MultiplayerMission : public ATARV_Component {
public:
    Ref<ATARV_Mission> mission;
    std::string missionName = "Multiplayer Challenge",
                missionDescription = "Complete the mission before time runs out!";
    float markerCooldown = 15; // s after a mission

    FIELDS(ATARV_Component, mission, missionName, missionDescription, markerCooldown)
};
