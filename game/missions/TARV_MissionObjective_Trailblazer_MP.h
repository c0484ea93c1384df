#pragma once
#include "game/core/ITARV_CheckEditorError.h"
#include "game/missions/ATARV_MultiplayerMissionBase.h"

class TARV_MissionObjective_TrailblazerItem_MP;

// Knock over all obstacles of a trail before the time runs out. Each one gives a little more time.
class TARV_MissionObjective_Trailblazer_MP : public ATARV_MultiplayerMissionBase, public ITARV_CheckEditorError {
public:
    std::vector<Ref<TARV_MissionObjective_TrailblazerItem_MP>> obstacles; // in the order of the objects below
    int remainingObstacles = 0, totalObstacles = 0;
    int myHits = 0; // of the local player in this run

    void Restart() { RestartMission(); }
    void AddTrailblazerObstacle(Ref<TARV_MissionObjective_TrailblazerItem_MP> item);
    void RegisterLocalPlayerHit() { ++myHits; }
    std::vector<std::string> CheckErrors() override;

    void Created() override;
    void Frame() override;

    FIELDS(ATARV_MultiplayerMissionBase)

protected:
    void OnMissionRestart() override;

private:
    struct Pose {
        Vec3 position;
        Quat rotation;
    };
    void FindObstacles();
    void CountObstacles();
    void Completed(bool success);

    std::vector<Pose> defaultPoses; // of the obstacles, when the mission was made
};
