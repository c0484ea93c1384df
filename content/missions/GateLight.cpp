#include "content/missions/GateLight.h"
#include "engine/core/Node.h"
#include "engine/render/Renderer.h"
#include "game/missions/TARV_MissionObjective_CheckpointItem_MP.h"
#include "game/missions/TARV_MissionObjective_Checkpoint_MP.h"

GateLight::Turn GateLight::Now() const
{
    const Ref<TARV_MissionObjective_CheckpointItem_MP> gate = node->Get<TARV_MissionObjective_CheckpointItem_MP>();
    const Ref<TARV_MissionObjective_Checkpoint_MP> mission = node->InParents<TARV_MissionObjective_Checkpoint_MP>();
    if (!gate || gate->passed()) return Turn::Passed;
    return mission && Identical(mission->currentTarget, node->Position()) ? Turn::Next : Turn::Later;
}

void GateLight::Frame()
{
    const Turn now = Now();
    if (now == shown) return;
    shown = now;
    const Colour colour = now == Turn::Next ? Colour{1.5f, 0.85f, 0.12f, 1} : Colour{0.15f, 0.6f, 0.85f, 0.6f};
    for (const Ref<Renderer>& part : {frame, curtain, sign}) {
        part->SetEnabled(now != Turn::Passed);
        part->block.Set("_BaseColor", colour);
    }
}
