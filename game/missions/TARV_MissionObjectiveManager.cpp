#include "game/missions/TARV_MissionObjectiveManager.h"
#include "engine/core/NumberText.h"
#include "game/core/TARV.h"
#include "game/missions/ITARV_MultiplayerMission.h"

void TARV_MissionObjectiveManager::Created()
{
    GetAllMissions();
    DeactivateAllMissions();
}

void TARV_MissionObjectiveManager::DeactivateAllMissions()
{
    for (const Ref<ATARV_Mission>& mission : allMissions)
        if (mission) mission->node->SetActive(false);
}

bool TARV_MissionObjectiveManager::ActivateMission(Ref<ATARV_Mission> mission, bool isMultiplayer)
{
    if (!mission) {
        TARV::DebugLogError("Cannot activate null mission!");
        return false;
    }
    if (!mission->node->OwnActive()) {
        mission->node->SetActive(true);
        TARV::DebugLog("Activated mission: " + mission->node->name);
    }
    if (isMultiplayer && dynamic_cast<ITARV_MultiplayerMission*>(mission.Pointer()))
        TARV::DebugLog("Mission " + mission->node->name + " ready for multiplayer initialization");
    return true;
}

Routine TARV_MissionObjectiveManager::DeactivateMissionWithDelay(Ref<ATARV_Mission> mission, float delay)
{
    if (!mission) co_return;
    if (delay > 0) {
        TARV::DebugLog(Format("Waiting {0}s before deactivating mission {1}...", delay, mission->node->name));
        co_await Seconds(delay);
    }
    if (!mission || !mission->node->OwnActive()) co_return;
    mission->node->SetActive(false);
    TARV::DebugLog("Deactivated mission: " + mission->node->name);
}

std::vector<std::string> TARV_MissionObjectiveManager::CheckErrors()
{
    for (const Ref<ATARV_Mission>& mission : allMissions)
        if (!mission) return {"Missing or null mission found in the list! The list will be refreshed automatically."};
    return {};
}
