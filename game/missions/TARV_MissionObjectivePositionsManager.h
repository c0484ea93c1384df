#pragma once
#include "game/core/ATARV_Manager.h"
#include "game/core/ITARV_CheckEditorError.h"
#include "game/missions/TARV_MissionObjectivePosition.h"

// Knows the mission positions of the scene: those on its object and below.
class TARV_MissionObjectivePositionsManager : public ATARV_Manager, public ITARV_CheckEditorError {
public:
    std::vector<Ref<TARV_MissionObjectivePosition>> allPositions;

    static Ref<TARV_MissionObjectivePositionsManager> Instance()
    {
        return FoundInScene<TARV_MissionObjectivePositionsManager>();
    }
    void GetAllPositions() { allPositions = node->AllInTree<TARV_MissionObjectivePosition>(Which::All); }
    Ref<TARV_MissionObjectivePosition> CreateNewPosition();
    void AddNewPosition(Ref<TARV_MissionObjectivePosition> position) { allPositions.push_back(position); }
    std::vector<std::string> CheckErrors() override;

    void Created() override { GetAllPositions(); }

    FIELDS(ATARV_Manager, allPositions)
};
