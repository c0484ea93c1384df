#include "game/missions/TARV_MissionObjective_CheckpointItem_MP.h"
#include "engine/audio/Clip.h"
#include "engine/core/Node.h"
#include "game/missions/DrivenIn.h"
#include "game/missions/TARV_MissionObjective_Checkpoint_MP.h"
#include "vehicle/effects/VOKA_AudioSource.h"

static constexpr int alone = -1; // the actor number outside a room

Ref<TARV_MissionObjective_Checkpoint_MP> TARV_MissionObjective_CheckpointItem_MP::Mission() const
{
    return node->InParents<TARV_MissionObjective_Checkpoint_MP>();
}

int TARV_MissionObjective_CheckpointItem_MP::GetCheckpointIndex() const
{
    const Ref<TARV_MissionObjective_Checkpoint_MP> mission = Mission();
    if (!mission) return -1;
    const auto& gates = mission->checkpoints;
    const auto own = std::find_if(gates.begin(), gates.end(), [&](const auto& gate) { return gate.Pointer() == this; });
    return own == gates.end() ? -1 : int(own - gates.begin());
}

void TARV_MissionObjective_CheckpointItem_MP::TriggerEntered(Ref<Collider> other)
{
    if (LocalPlayerOf(other) && !playersPassed.contains(alone)) Passed(alone);
}

void TARV_MissionObjective_CheckpointItem_MP::Passed(int actorNumber)
{
    playersPassed.insert(actorNumber);
    if (passClip)
        VOKA_AudioSource::NewAudioSource(node, passClip->name, 0, 0, 1, passClip, false, true, true, 128);
    const Ref<TARV_MissionObjective_Checkpoint_MP> mission = Mission();
    if (!mission) return;
    mission->RegisterLocalPlayerCheckpoint();
    if (addSecondsOnPass) mission->AddLocalTime(addSeconds);
}
