#include "game/missions/TARV_MissionObjective_Race_Finisher_MP.h"
#include "engine/physics/Collider.h"
#include "game/core/TARV.h"
#include "game/core/TARV_Player.h"
#include "game/core/TARV_Settings.h"
#include "game/missions/DrivenIn.h"
#include "game/missions/TARV_MissionObjective_Race_MP.h"
#include "game/missions/TARV_MissionObjective_Race_Vehicle_MP.h"

void TARV_MissionObjective_Race_Finisher_MP::Created()
{
    const Ref<TARV_Settings> settings = TARV_Settings::Instance();
    if (settings && settings->enableAutoLayerManagement) TARV::EnsureLayer(node, settings->layerTARVCheckpoint, true);
    raceMission = node->InParents<TARV_MissionObjective_Race_MP>();
    if (raceMission) return;
    TARV::DebugLogError("TARV_MissionObjective_Race_Finisher_MP: Could not find TARV_MissionObjective_Race_MP in "
                        "parent! This finisher will not work properly.");
    SetEnabled(false);
}

void TARV_MissionObjective_Race_Finisher_MP::TriggerEntered(Ref<Collider> other)
{
    if (!raceMission || !other) return;
    if (LocalPlayerOf(other)) return raceMission->PlayerFinished();
    if (const auto racer = other->node->InParents<TARV_MissionObjective_Race_Vehicle_MP>())
        raceMission->AIRacerFinished(racer);
}
