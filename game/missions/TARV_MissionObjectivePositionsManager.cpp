#include "game/missions/TARV_MissionObjectivePositionsManager.h"

Ref<TARV_MissionObjectivePosition> TARV_MissionObjectivePositionsManager::CreateNewPosition()
{
    const auto position = NewNode("TARV_MissionPosition_", node)->Add<TARV_MissionObjectivePosition>();
    AddNewPosition(position);
    return position;
}

std::vector<std::string> TARV_MissionObjectivePositionsManager::CheckErrors()
{
    for (const Ref<TARV_MissionObjectivePosition>& position : allPositions)
        if (!position)
            return {"Missing or null TARV_MissionObjectivePosition found in the list! The list will be refreshed "
                    "automatically."};
    return {};
}
