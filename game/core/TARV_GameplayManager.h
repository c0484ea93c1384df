#pragma once
#include "engine/core/Routine.h"
#include "engine/math/Vec.h"
#include "game/core/ATARV_Manager.h"
#include "game/core/ITARV_CheckEditorError.h"
#include "game/core/TARV_GameStates.h"
#include <map>

class ATARV_Mission;
class TARV_Marker_Multiplayer;
class TARV_Player;
class TARV_SpawnPoint;
class VOKA_CarController;

// Runs one gameplay scene: spawns the player's car, counts down, gives control, turns score into money, ends missions.
class TARV_GameplayManager : public ATARV_Manager, public ITARV_CheckEditorError {
public:
    using GameState = TARV_GameStates::GameState;
    static constexpr int executionOrder = -40; // behind the registries

    bool firstTimeUsed = true;
    GameState gameState = GameState::Stopped;
    GameState gameState_Old = GameState::Stopped; // handled last
    Ref<TARV_Player> player;                      // the local one's car
    std::vector<Ref<TARV_Player>> allPlayers;
    std::map<int, Ref<TARV_Player>> playersByActorNumber;
    Ref<TARV_SpawnPoint> spawnPoint;
    std::vector<Ref<TARV_SpawnPoint>> multiplayerSpawnPoints;
    float minSafeSpawnDistance = 1;               // m between cars that spawn
    int lastSelectedVehicleIndex = 0;
    float timeLimit = -1;                         // s left of the mission; -1 none
    int countdownToStart = 3;                     // s
    Ref<ATARV_Mission> currentMission, defaultMission;
    bool isDay = true;                            // headlights off
    float timeSinceGameStart = 0;                 // s while Started
    float oldScore = 0;                           // turned into money already
    std::vector<Ref<TARV_Marker_Multiplayer>> multiplayerMarkers; // found once
    std::map<int, Vec3> playerSpawnPositions;     // reserved, by actor number
    int localActorNumber = -1;                    // in a room, from 1

    static Ref<TARV_GameplayManager> Instance() { return FoundInScene<TARV_GameplayManager>(); }
    bool OnMission() const; // in another mission than free roam

    void SpawnPlayer();
    int ValidateVehicleIndex(int index);
    Ref<VOKA_CarController> GetValidatedVehiclePrefab();
    void CheckIsDay(); // headlights of all cars
    void ShowDrivingControlsTutorial();

    Routine StartModeWithCountDown(int countDown); // s
    void SetAllPlayersControl(bool canControl);
    void SaveMoneyInterval();
    void PayFineToBeFree();

    void StartMission(int countDown) { Run(StartModeWithCountDown(countDown)); }
    void MissionCompleted(bool success);
    bool IsLocalPlayerInMission(Ref<ATARV_Mission> mission) const;
    bool IsLocalPlayerInMission() const { return IsLocalPlayerInMission(currentMission); }
    void AddTime(int seconds) { timeLimit += float(seconds); }

    void UpdateMultiplayerMarkers();
    void SetMultiplayerMarkersState(bool state);
    std::vector<Ref<TARV_Marker_Multiplayer>> GetAllMultiplayerMarkers() const;
    int GetActiveMultiplayerMarkerCount();

    // Places that keep away from other cars and from those reserved for players who are about to appear
    std::vector<Vec3> GetOccupiedSpawnPositions() const;
    Ref<TARV_SpawnPoint> FindBestSpawnPoint(float& distanceToNearestPlayer) const; // or none
    Vec3 GetRandomOffsetPosition(Vec3 basePosition, float minRadius, float maxRadius, int maxAttempts) const;
    bool IsSpawnPathClear(Vec3 fromPos, Vec3 toPos) const;
    Vec3 ValidateSpawnPosition(Vec3 desiredPos, float safetyBuffer) const;
    Vec3 GetMultiplayerSpawnPoint(Quat& rotation);
    void RPC_ReserveSpawnPosition(int actorNumber, Vec3 spawnPosition);
    void RPC_ClearSpawnPosition(int actorNumber);

    void RegisterPlayer(Ref<TARV_Player> playerToRegister, int actorNumber);
    void UnregisterPlayer(Ref<TARV_Player> playerToUnregister, int actorNumber);
    Ref<TARV_Player> GetPlayerByActorNumber(int actorNumber) const;

    std::vector<std::string> CheckErrors() override;

    void Created() override;
    void Enabled() override;
    void Started() override;
    void Frame() override;
    void Disabled() override;
    void SetDefaults() override;

    FIELDS(ATARV_Manager, firstTimeUsed, spawnPoint, multiplayerSpawnPoints, minSafeSpawnDistance, countdownToStart,
           isDay)

private:
    void MakeSpawnPoint();
    void SwitchHeadlights(VOKA_CarController& car) const;

    void OnLocalPlayerBusted(Ref<TARV_Player> busted);
    void OnLocalPlayerReleased(Ref<TARV_Player> released);
    void OnLocalPlayerWrecked(Ref<TARV_Player> wrecked);
    void OnMissionCompleted();
    void OnGameStateChanged(GameState newState);
};
