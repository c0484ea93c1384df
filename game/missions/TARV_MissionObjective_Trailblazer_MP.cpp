#include "game/missions/TARV_MissionObjective_Trailblazer_MP.h"
#include "engine/core/Node.h"
#include "game/missions/TARV_MissionObjective_TrailblazerItem_MP.h"

using Item = TARV_MissionObjective_TrailblazerItem_MP;

void TARV_MissionObjective_Trailblazer_MP::FindObstacles() { obstacles = node->AllInTree<Item>(Which::All); }

void TARV_MissionObjective_Trailblazer_MP::Created()
{
    FindObstacles();
    for (const Ref<Item>& item : obstacles) defaultPoses.push_back({item->node->Position(), item->node->Rotation()});
}

void TARV_MissionObjective_Trailblazer_MP::AddTrailblazerObstacle(Ref<Item> item)
{
    if (item && std::find(obstacles.begin(), obstacles.end(), item) == obstacles.end()) obstacles.push_back(item);
}

void TARV_MissionObjective_Trailblazer_MP::CountObstacles()
{
    totalObstacles = int(obstacles.size());
    remainingObstacles =
        int(std::count_if(obstacles.begin(), obstacles.end(), [](const auto& o) { return o && !o->collided; }));
    const size_t next = size_t(totalObstacles - remainingObstacles); // when they are hit in their order
    const Ref<Item> item = next < obstacles.size() ? obstacles[next] : Ref<Item>();
    ShowProgress(remainingObstacles, totalObstacles, item ? item->node->Position() : Vec3());
}

void TARV_MissionObjective_Trailblazer_MP::Frame()
{
    CountObstacles();
    if (remainingObstacles == 0 && totalObstacles > 0) return Completed(true);
    if (TimeRunsOut()) Completed(false);
}

void TARV_MissionObjective_Trailblazer_MP::Completed(bool success)
{
    if (!IsActiveAndEnabled() || missionEnded) return;
    missionCompleted = true;
    localRemainingTime = 0;
    CompleteMission(success);
}

void TARV_MissionObjective_Trailblazer_MP::OnMissionRestart()
{
    remainingObstacles = totalObstacles = myHits = 0;
    ResetLocalTimer();
    for (size_t i = 0; i < obstacles.size(); ++i) {
        if (!obstacles[i]) continue;
        obstacles[i]->Restart();
        if (i < defaultPoses.size()) obstacles[i]->node->SetPose(defaultPoses[i].position, defaultPoses[i].rotation);
    }
}

std::vector<std::string> TARV_MissionObjective_Trailblazer_MP::CheckErrors()
{
    std::vector<std::string> errors = GetBaseErrors();
    FindObstacles();
    if (obstacles.empty())
        errors.push_back("Missing trailblazer obstacles! Add cone child objects with "
                         "TARV_MissionObjective_TrailblazerItem_MP component.");
    return errors;
}
