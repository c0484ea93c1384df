#include "game/missions/TARV_MissionObjective_Checkpoint_MP.h"
#include "engine/core/Node.h"
#include "game/missions/TARV_MissionObjective_CheckpointItem_MP.h"
#include "game/missions/TARV_MissionObjectivePosition.h"

using Gate = TARV_MissionObjective_CheckpointItem_MP;

void TARV_MissionObjective_Checkpoint_MP::FindGates() { checkpoints = node->AllInTree<Gate>(Which::All); }

void TARV_MissionObjective_Checkpoint_MP::Created()
{
    FindGates();
    for (const Ref<Gate>& gate : checkpoints) defaultPoses.push_back({gate->node->Position(), gate->node->Rotation()});
}

void TARV_MissionObjective_Checkpoint_MP::AddCheckpoint(Ref<Gate> gate)
{
    const bool listed = std::find(checkpoints.begin(), checkpoints.end(), gate) != checkpoints.end();
    if (gate && !listed) checkpoints.push_back(gate);
}

void TARV_MissionObjective_Checkpoint_MP::CountGates()
{
    totalCheckpoints = int(checkpoints.size());
    remainingCheckpoints =
        int(std::count_if(checkpoints.begin(), checkpoints.end(), [](const auto& g) { return g && !g->passed(); }));
    const size_t next = size_t(totalCheckpoints - remainingCheckpoints); // when they are passed in their order
    const Ref<Gate> gate = next < checkpoints.size() ? checkpoints[next] : Ref<Gate>();
    ShowProgress(remainingCheckpoints, totalCheckpoints, gate ? gate->node->Position() : Vec3());
}

void TARV_MissionObjective_Checkpoint_MP::Frame()
{
    CountGates();
    if (TimeRunsOut()) return Completed(false);
    if (remainingCheckpoints == 0 && totalCheckpoints > 0) Completed(true);
}

void TARV_MissionObjective_Checkpoint_MP::Completed(bool success)
{
    if (!IsActiveAndEnabled() || missionCompleted) return;
    missionCompleted = true;
    CompleteMission(success);
}

void TARV_MissionObjective_Checkpoint_MP::OnMissionRestart()
{
    remainingCheckpoints = totalCheckpoints = myCheckpoints = 0;
    ResetLocalTimer();
    for (size_t i = 0; i < checkpoints.size(); ++i) {
        if (!checkpoints[i]) continue;
        checkpoints[i]->Restart();
        if (i < defaultPoses.size()) checkpoints[i]->node->SetPose(defaultPoses[i].position, defaultPoses[i].rotation);
    }
}

void TARV_MissionObjective_Checkpoint_MP::SetDefaults()
{
    timeLimited = true;
    time = 12;
}

std::vector<std::string> TARV_MissionObjective_Checkpoint_MP::CheckErrors()
{
    std::vector<std::string> errors = GetBaseErrors();
    FindGates();
    if (checkpoints.empty())
        errors.push_back("Missing checkpoint gates! Add child objects with TARV_MissionObjective_CheckpointItem_MP "
                         "component.");
    return errors;
}
