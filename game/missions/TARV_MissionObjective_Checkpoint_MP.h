#pragma once
#include "game/core/ITARV_CheckEditorError.h"
#include "game/missions/ATARV_MultiplayerMissionBase.h"

class TARV_MissionObjective_CheckpointItem_MP;

// Drive through all gates before the time runs out. Each one gives a little more time.
class TARV_MissionObjective_Checkpoint_MP : public ATARV_MultiplayerMissionBase, public ITARV_CheckEditorError {
public:
    std::vector<Ref<TARV_MissionObjective_CheckpointItem_MP>> checkpoints; // in the order of the objects below
    int remainingCheckpoints = 0, totalCheckpoints = 0;
    int myCheckpoints = 0; // passed by the local player in this run

    void Restart() { RestartMission(); }
    void AddCheckpoint(Ref<TARV_MissionObjective_CheckpointItem_MP> gate);
    void RegisterLocalPlayerCheckpoint() { ++myCheckpoints; }
    std::vector<std::string> CheckErrors() override;

    void Created() override;
    void Frame() override;
    void SetDefaults() override;

    FIELDS(ATARV_MultiplayerMissionBase)

protected:
    void OnMissionRestart() override;

private:
    struct Pose {
        Vec3 position;
        Quat rotation;
    };
    void FindGates();
    void CountGates();
    void Completed(bool success);

    std::vector<Pose> defaultPoses; // of the gates, when the mission was made
};
