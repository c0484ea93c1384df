#include "game/missions/TARV_MissionObjectiveManager.h"

std::vector<std::string> TARV_MissionObjectiveManager::CheckErrors()
{
    for (const Ref<ATARV_Mission>& mission : allMissions)
        if (!mission) return {"Missing or null mission found in the list! The list will be refreshed automatically."};
    return {};
}
