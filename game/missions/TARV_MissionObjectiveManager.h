#pragma once
#include "engine/core/Routine.h"
#include "game/core/ATARV_Manager.h"
#include "game/core/ITARV_CheckEditorError.h"
#include "game/missions/ATARV_Mission.h"

// Knows the missions of the scene: those on its object and below. All of them are off until somebody plays one.
class TARV_MissionObjectiveManager : public ATARV_Manager, public ITARV_CheckEditorError {
public:
    std::vector<Ref<ATARV_Mission>> allMissions;

    static Ref<TARV_MissionObjectiveManager> Instance() { return FoundInScene<TARV_MissionObjectiveManager>(); }
    void GetAllMissions() { allMissions = node->AllInTree<ATARV_Mission>(Which::All); }
    void AddNewMission(Ref<ATARV_Mission> mission) { allMissions.push_back(mission); }
    void DeactivateAllMissions();
    bool ActivateMission(Ref<ATARV_Mission> mission, bool isMultiplayer);
    Routine DeactivateMissionWithDelay(Ref<ATARV_Mission> mission, float delay); // s
    std::vector<std::string> CheckErrors() override;

    void Created() override;

    FIELDS(ATARV_Manager, allMissions)
};
