#pragma once
#include "game/core/ITARV_CheckEditorError.h"
#include "game/missions/ATARV_MultiplayerMissionBase.h"

class ATARV_Vehicle;
class TARV_MissionObjective_Race_Finisher_MP;
class TARV_RacePositioner;
class VOKA_AIWaypointsContainer;
class VOKA_CarController;

// A lap against racers that the game drives. The first one over the finish line wins.
class TARV_MissionObjective_Race_MP : public ATARV_MultiplayerMissionBase, public ITARV_CheckEditorError {
public:
    std::vector<Ref<VOKA_CarController>> aiRacerPrefabs;
    std::vector<Ref<Node>> aiSpawnPositions; // of the racer with the same place in its list
    Ref<VOKA_AIWaypointsContainer> waypointPath;
    Ref<TARV_MissionObjective_Race_Finisher_MP> finisher;

    std::vector<Ref<ATARV_Vehicle>> spawnedRacers;
    std::vector<Ref<TARV_RacePositioner>> positioners; // of all who race, the first one leads
    int remainingRacers = 0, totalRacers = 0;          // of the game's own

    void PlayerFinished();
    void AIRacerFinished(Ref<ATARV_Vehicle> aiRacer);
    bool CheckIfPlayerWon();
    void Restart() { RestartMission(); }
    std::vector<std::string> CheckErrors() override;

    void Enabled() override;
    void Disabled() override;
    void Frame() override;
    void SetDefaults() override;

    FIELDS(ATARV_MultiplayerMissionBase, aiRacerPrefabs, aiSpawnPositions, waypointPath, finisher)

protected:
    void OnMissionRestart() override;

private:
    void OnMissionStarted();
    void SetRacersOff();
    void SpawnAIRacers();
    void AddRacer(Ref<VOKA_CarController> car);
    void AssignAIWaypointPath(ATARV_Vehicle& racer);
    void DestroySpawnedAIRacers();

    void SetupPositioners();
    void RemoveAllPositioners();
    Ref<TARV_RacePositioner> EnsurePositioner(Ref<Node> racer); // none when the path is of no use

    void UpdateAIRacerCounts();
    int UpdateRacePositions(); // the local player's; 0 none
    void Completed(bool success);

    bool skipAIRespawnOnRestart = false; // while the mission is put away
    bool aiRaceInProgress = false;
};
