#include "content/missions/TurnLight.h"
#include "engine/core/Node.h"
#include "engine/render/Renderer.h"
#include "game/missions/ATARV_Mission.h"
#include "game/missions/TARV_MissionObjective_CheckpointItem_MP.h"
#include "game/missions/TARV_MissionObjective_TrailblazerItem_MP.h"

TurnLight::Turn TurnLight::Now() const
{
    const Ref<TARV_MissionObjective_CheckpointItem_MP> gate = node->Get<TARV_MissionObjective_CheckpointItem_MP>();
    const Ref<TARV_MissionObjective_TrailblazerItem_MP> cone = node->Get<TARV_MissionObjective_TrailblazerItem_MP>();
    if (gate ? gate->passed() : !cone || cone->collided) return Turn::Done;
    const Ref<ATARV_Mission> mission = node->InParents<ATARV_Mission>();
    return mission && Identical(mission->currentTarget, node->Position()) ? Turn::Next : Turn::Later;
}

void TurnLight::Frame()
{
    const Turn now = Now();
    if (now == shown) return;
    shown = now;
    const Colour colour = now == Turn::Next ? Colour{1.5f, 0.85f, 0.12f, 1} : Colour{0.15f, 0.6f, 0.85f, 0.6f};
    for (const Ref<Renderer>& part : {frame, curtain, sign}) {
        if (!part) continue;
        part->SetEnabled(now != Turn::Done);
        part->block.Set("_BaseColor", colour);
    }
}
