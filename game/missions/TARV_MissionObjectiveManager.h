#pragma once
#include "game/core/ATARV_Manager.h"
#include "game/core/ITARV_CheckEditorError.h"
#include "game/missions/ATARV_Mission.h"

// Knows the missions of the scene: those on its object and below.
class TARV_MissionObjectiveManager : public ATARV_Manager, public ITARV_CheckEditorError {
public:
    std::vector<Ref<ATARV_Mission>> allMissions;

    static Ref<TARV_MissionObjectiveManager> Instance() { return FoundInScene<TARV_MissionObjectiveManager>(); }
    void GetAllMissions() { allMissions = node->AllInTree<ATARV_Mission>(Which::All); }
    void AddNewMission(Ref<ATARV_Mission> mission) { allMissions.push_back(mission); }
    std::vector<std::string> CheckErrors() override;

    void Created() override { GetAllMissions(); }

    FIELDS(ATARV_Manager, allMissions)
};
