#pragma once
#include "engine/core/Routine.h"
#include "game/missions/ATARV_Mission.h"
#include "game/missions/ITARV_MultiplayerMission.h"
#include <map>

class TARV_GameplayManager;
class TARV_Player;

// Base of the missions that also run online: its clock, its one end, who starts from which place. Switching its object
// off always leaves it ready for the next start.
class ATARV_MultiplayerMissionBase : public ATARV_Mission, public ITARV_MultiplayerMission {
public:
    int minPlayersForMission = 2, maxPlayersForMission = 4; // online
    std::map<int, int> playerSpawnAssignments;              // place by actor number
    int nextSpawnIndex = 0;
    std::vector<Ref<TARV_Player>> missionPlayers;           // cars of those who take part
    bool missionEnded = false;                              // the end was reported
    bool missionCompleted = false;                          // the objective is done here
    bool missionStarted = false;
    float localRemainingTime = -1;                          // s; -1 no limit

    void Initialize() override; // the mission begins
    void PreAssignSpawnIndex(int actorNumber, int spawnIndex) override;
    bool GetPlayerSpawnPosition(int actorNumber, Vec3& position, Quat& rotation) override;
    virtual void ResetLocalTimer();
    void AddLocalTime(int secondsToAdd);
    void SetTimerOverride(float newTime); // s
    void SetInfiniteTimer(bool enabled);
    virtual void RestartMission();
    virtual void CompleteMission(bool success); // counts once in each run
    virtual std::vector<std::string> GetBaseErrors(); // authoring

    void Enabled() override;
    void Disabled() override;

    FIELDS(ATARV_Mission, minPlayersForMission, maxPlayersForMission)

protected:
    virtual void OnMissionRestart() = 0; // the objective forgets its last run
    virtual void OnMissionDisable();
    bool IsCurrent() const;
    void ShowProgress(int remaining, int total, Vec3 target); // target of the next one
    bool TimeRunsOut(); // one frame of the clock; true when it has just reached its end

private:
    Routine InitializeAfterEnabling();
    bool IsSpawnPositionBlocked(Vec3 position) const;
    void SetTime(float seconds);
    void ForgetRun();

    RoutineHandle afterEnabling;
};
