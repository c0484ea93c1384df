#include "content/screens/MissionCaption.h"
#include "engine/ui/Optional.h"
#include "game/core/TARV_GameplayManager.h"
#include "game/missions/TARV_MissionObjective_Checkpoint_MP.h"
#include "game/missions/TARV_MissionObjective_Pursuit_MP.h"
#include "game/missions/TARV_MissionObjective_Race_MP.h"
#include "game/missions/TARV_MissionObjective_Trailblazer_MP.h"

static const char* CaptionOf(Ref<ATARV_Mission> mission)
{
    if (mission.As<TARV_MissionObjective_Race_MP>()) return "PLACE";
    if (mission.As<TARV_MissionObjective_Checkpoint_MP>()) return "GATES PASSED (%)";
    if (mission.As<TARV_MissionObjective_Trailblazer_MP>()) return "CONES DOWN (%)";
    if (mission.As<TARV_MissionObjective_Pursuit_MP>()) return "SUSPECT DAMAGE (%)";
    return "PROGRESS";
}

void MissionCaption::Frame()
{
    const Ref<TARV_GameplayManager> gameplay = TARV_GameplayManager::Instance();
    if (!gameplay) return;
    Write(title, CaptionOf(gameplay->currentMission));
    Show(bar, !gameplay->currentMission.As<TARV_MissionObjective_Race_MP>());
}
