#include "content/missions/LeadBack.h"
#include "engine/core/Node.h"
#include "game/missions/TARV_MissionObjective_CheckpointItem_MP.h"
#include "game/missions/TARV_MissionObjective_Checkpoint_MP.h"
#include "game/missions/TARV_MissionObjective_TrailblazerItem_MP.h"
#include "game/missions/TARV_MissionObjective_Trailblazer_MP.h"

void LeadBack::Frame()
{
    const auto lead = [](ATARV_Mission& mission, const auto& things, const auto& isDone) {
        const auto left = std::ranges::find_if(things, [&](const auto& thing) { return thing && !isDone(*thing); });
        if (LengthSquared(mission.currentTarget) > 0 && left != things.end())
            mission.currentTarget = (*left)->node->Position();
    };
    if (const auto gates = node->Get<TARV_MissionObjective_Checkpoint_MP>())
        lead(*gates, gates->checkpoints, [](const auto& gate) { return gate.passed(); });
    if (const auto trail = node->Get<TARV_MissionObjective_Trailblazer_MP>())
        lead(*trail, trail->obstacles, [](const auto& cone) { return cone.collided; });
}
