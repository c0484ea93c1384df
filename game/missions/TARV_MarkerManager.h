#pragma once
#include "game/core/ATARV_Manager.h"
#include "game/missions/TARV_Marker_MultiplayerMission.h"

// Knows the mission markers of the scene: those on its object and below.
class TARV_MarkerManager : public ATARV_Manager {
public:
    std::vector<Ref<TARV_Marker_MultiplayerMission>> allMultiplayerMissionMarkers;

    static Ref<TARV_MarkerManager> Instance() { return FoundInScene<TARV_MarkerManager>(); }
    void GetAllMarkers()
    {
        allMultiplayerMissionMarkers = node->AllInTree<TARV_Marker_MultiplayerMission>(Which::All);
    }

    FIELDS(ATARV_Manager, allMultiplayerMissionMarkers)
};
