#pragma once
#include "engine/core/Routine.h"
#include "engine/math/Vec.h"
#include "engine/net/NetCalls.h"
#include "game/core/ATARV_Manager.h"
#include "game/core/ITARV_CheckEditorError.h"
#include "game/core/TARV_GameStates.h"
#include <map>
#include <optional>

class ATARV_Mission;
class ATARV_MultiplayerMissionBase;
class NetView;
class TARV_Marker_Multiplayer;
class TARV_Player;
class TARV_SpawnPoint;
class VOKA_CarController;

// Runs one gameplay scene: spawns the player's car, counts down, gives control, turns score into money, ends missions.
// In a room it puts the car on all machines, keeps its state over the change, and tells the others how its player does.
class TARV_GameplayManager : public ATARV_Manager, public ITARV_CheckEditorError, public NetCallable {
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
    float minSafeSpawnDistance = 1; // m between cars that spawn
    int lastSelectedVehicleIndex = 0;
    float timeLimit = -1;     // s left of the mission; -1 none
    int countdownToStart = 3; // s
    Ref<ATARV_Mission> currentMission, defaultMission;
    bool isDay = true;                                            // headlights off
    float timeSinceGameStart = 0;                                 // s while Started
    float oldScore = 0;                                           // turned into money already
    std::vector<Ref<TARV_Marker_Multiplayer>> multiplayerMarkers; // found once
    std::map<int, Vec3> playerSpawnPositions;                     // reserved, by actor number
    int localActorNumber = -1;                                    // in a room, from 1
    bool hasNetworkVehicle = false;                               // the player's car is the room's
    float networkSyncInterval = 0.5f;                             // s between two reports of the player's state

    static Ref<TARV_GameplayManager> Instance() { return FoundInScene<TARV_GameplayManager>(); }
    bool OnMission() const; // in another mission than free roam

    void SpawnPlayer();
    static int ValidateVehicleIndex(int index);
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
    void AddTime(int seconds);

    void UpdateMultiplayerMarkers();
    void SetMultiplayerMarkersState(bool state);
    std::vector<Ref<TARV_Marker_Multiplayer>> GetAllMultiplayerMarkers() const;
    int GetActiveMultiplayerMarkerCount();

    // Places that keep away from other cars and from those reserved for players who are about to appear
    std::vector<Vec3> GetOccupiedSpawnPositions() const;
    Ref<TARV_SpawnPoint> FindBestSpawnPoint(float& distanceToNearestPlayer) const; // or none
    Vec3 GetRandomOffsetPosition(Vec3 basePosition, float minRadius, float maxRadius, int maxAttempts,
                                 int firstDirection = 0) const; // in eighths of a turn
    bool IsSpawnPathClear(Vec3 fromPos, Vec3 toPos) const;
    bool HasRoomForCar(Vec3 place) const; // however it is turned
    Vec3 ValidateSpawnPosition(Vec3 desiredPos, float safetyBuffer) const;
    Vec3 GetMultiplayerSpawnPoint(Quat& rotation);
    void RPC_ReserveSpawnPosition(int actorNumber, Vec3 spawnPosition);
    void RPC_ClearSpawnPosition(int actorNumber, const MessageInfo& info);

    void RegisterPlayer(Ref<TARV_Player> playerToRegister, int actorNumber);
    void UnregisterPlayer(Ref<TARV_Player> playerToUnregister, int actorNumber);
    Ref<TARV_Player> GetPlayerByActorNumber(int actorNumber) const;
    int ActorNumberOf(const TARV_Player* car) const; // -1: none, or alone
    void CleanupDisconnectedPlayers();

    // The missions' messages, each with its sender (_Relays.cpp). Finish times are seconds of the service's clock.
    void SendMissionRPC_PlayerFinished(int actorNumber, double finishTime, int missionViewID);
    void SendMissionRPC_RaceCompleted(int winnerActorNumber, int missionViewID);
    void SendMissionRPC_CheckpointPassed(int actorNumber, int checkpointIndex, int missionViewID);
    void SendMissionRPC_RequestWinnerAnnouncement(int finisherActor, double finishTime, int missionViewID);
    void SendMissionRPC_AnnounceWinner(int winnerActor, double finishTime, int missionViewID);
    void SendMissionRPC_RequestCheckpointTimeoutCheck(const std::vector<int32_t>& participantActors, int missionViewID);
    void SendMissionRPC_CheckpointTimeout(int missionViewID);
    void SendMissionRPC_ObstacleHit(int actorNumber, int obstacleIndex, int missionViewID);
    void SendMissionRPC_RequestTrailblazerFinalize(const std::vector<int32_t>& participantActors, int missionViewID,
                                                   bool timedOut);
    void SendMissionRPC_TrailblazerComplete(int winnerActorNumber, int winningHits, int secondHits, bool timedOut,
                                            int missionViewID);
    void RPC_Mission_PlayerFinished(int actorNumber, double finishTime, int missionViewID, const MessageInfo&);
    void RPC_Mission_RaceCompleted(int winnerActorNumber, int missionViewID);
    void RPC_Mission_CheckpointPassed(int actorNumber, int checkpointIndex, int missionViewID, const MessageInfo&);
    void RPC_Mission_RequestWinnerAnnouncement(int finisherActor, double finishTime, int missionViewID,
                                               const MessageInfo&);
    void RPC_Mission_AnnounceWinner(int winnerActor, double finishTime, int missionViewID);
    void RPC_Mission_RequestCheckpointTimeoutCheck(const std::vector<int32_t>& participantActors, int missionViewID,
                                                   const MessageInfo&);
    void RPC_Mission_CheckpointTimeout(int missionViewID);
    void RPC_Mission_ObstacleHit(int actorNumber, int obstacleIndex, int missionViewID, const MessageInfo&);
    void RPC_Mission_RequestTrailblazerFinalize(const std::vector<int32_t>& participantActors, int missionViewID,
                                                bool timedOut, const MessageInfo&);
    void RPC_Mission_TrailblazerComplete(int winnerActorNumber, int winningHits, int secondHits, bool timedOut,
                                         int missionViewID, const MessageInfo&);

    // Online
    struct TARV_PlayerNetworkStats {
        std::string playerName;
        float totalScore = 0, health = 0, felony = 0;
        bool isAlive = false, isBusted = false, onMission = false;
        int vehicleIndex = 0;
    };
    template<class T> // bool, int32_t, float or std::string
    static T GetPlayerProperty(const Player* player, const std::string& propertyKey, T defaultValue);
    static TARV_PlayerNetworkStats GetPlayerStats(const Player* player);
    Ref<NetView> RealtimeViewComp();
    void FallbackToSingleplayer(); // gives up online play; there is a car in any case
    void OnMultiplayerAutoStartCancelled();
    Routine RespawnPlayerAfterDelay(float delay); // s; a fresh car of the room at a free spawn point
    void SyncPlayerData();                        // tells the others
    bool NeedsImmediateSync() const;
    void ForceNetworkSync();
    void RPC_RegisterPlayer(int realtimeViewID, int actorNumber, const MessageInfo& info);
    void RPC_UnregisterPlayer(int actorNumber, const MessageInfo& info);
    void RPC_SpawnRoomObject(const std::string&, Vec3, Quat, const MessageInfo& info); // nobody has the right
    void RPC_RequestAddTime(int secondsToAdd);
    void RPC_SyncTimeLimit(float syncedTimeLimit);
    CALLS((RPC_RegisterPlayer, FromNamed(2), Light), (RPC_UnregisterPlayer, FromAnybody, Light),
          (RPC_ReserveSpawnPosition, FromNamed(1), Light), (RPC_ClearSpawnPosition, FromAnybody, Light),
          (RPC_SpawnRoomObject, FromAnybody, Light), (RPC_RequestAddTime, FromAnybody, Asks),
          (RPC_SyncTimeLimit, FromMaster, Light), (RPC_Mission_PlayerFinished, FromAnybody, Asks),
          (RPC_Mission_RaceCompleted, FromMaster, Light), (RPC_Mission_CheckpointPassed, FromAnybody, Light),
          (RPC_Mission_RequestWinnerAnnouncement, FromAnybody, Asks), (RPC_Mission_AnnounceWinner, FromMaster, Light),
          (RPC_Mission_RequestCheckpointTimeoutCheck, FromAnybody, Asks),
          (RPC_Mission_CheckpointTimeout, FromMaster, Light), (RPC_Mission_ObstacleHit, FromAnybody, Light),
          (RPC_Mission_RequestTrailblazerFinalize, FromAnybody, Asks),
          (RPC_Mission_TrailblazerComplete, FromMaster, Light))

    std::vector<std::string> CheckErrors() override;

    void Created() override;
    void Enabled() override;
    void Started() override;
    void Frame() override;
    void Disabled() override;
    void SetDefaults() override;

    FIELDS(ATARV_Manager, firstTimeUsed, spawnPoint, multiplayerSpawnPoints, minSafeSpawnDistance, countdownToStart,
           isDay, networkSyncInterval)

private:
    struct PlayerStateData { // of a car that another one takes the place of
        Vec3 position, velocity, angularVelocity;
        Quat rotation;
        float health, score_Speed, score_Drift, score_Stunt, felony, busting, policeFineMoney;
        bool busted, policeNearby, inPursue;
        float speedingTime, stuntingTime, driftingTime, timeForGarage;
        std::string vehicleSaveName, playerName;
        Colour playerColor;
        float scoreMultiplier, damageMP, felonyMultiplier, bustingMP;
        // Free: the new car takes its looks from the stored loadout.
        Colour bodyColor = {};
        bool hasCustomColor = false;
        int32_t wheelIndex = 0;
        bool hasSpoiler = false, hasNeon = false;
        Colour neonColor = {};
    };
    using SavedState = std::optional<PlayerStateData>;
    SavedState SavePlayerState() const;
    void RestorePlayerState(const PlayerStateData& data);
    void PutBack(const PlayerStateData& data); // a local car, where the other one was
    Routine WreckAgain(Ref<TARV_Player> wreck);
    Routine RestoreVelocityAfterDelay(PlayerStateData data, float delay);

    // Every wait on the way online ends when the version has changed or the room is gone.
    bool CanContinueOnlineTransition(int version);
    Routine TransitionToMultiplayer();
    Routine TransitionToSinglePlayer();
    Routine SpawnNetworkPlayerWithDelay(Vec3 position, Quat rotation);
    Routine StepOutOfOthers();
    void SpawnNetworkPlayer(Vec3 position, Quat rotation);
    void PrepareNetworkCar(VOKA_CarController& car);
    void SetupNetworkPlayer(TARV_Player& networkPlayer, bool isLocal);
    void ReserveSpawnPosition(Vec3 position);
    void ClearLocalSpawnReservation(bool sendRPC);
    bool SendClearSpawnPosition(int actorNumber); // false: there is nobody to tell
    void OpenMultiplayerMenu();
    void ReleaseCar(); // of the player, everywhere
    Routine AnnounceEarliestFinish(Ref<ATARV_MultiplayerMissionBase> mission);
    void KeepCar();
    Routine ReplaceLostCar();
    void ReportToOthers();
    void StopGoingOnline();

    void OnNetworkRoomJoined(std::string_view roomName);
    void OnNetworkRoomLeft();
    void OnNetworkPlayerJoined(std::string_view playerName);
    void OnNetworkPlayerLeft(std::string_view playerName);
    void ListenToNetwork(bool on);

    Ref<NetView> realtimeView;
    SavedState pendingPlayerState;
    Vec3 lastPosition; // of the room's car
    Quat lastRotation;
    RoutineHandle replacement;
    bool isTransitioningToMultiplayer = false, isTransitioningToSinglePlayer = false;
    bool isAutoStartingMultiplayer = false; // the menu was opened at the start; there is no car yet
    int networkTransitionVersion = 0;
    float networkSyncTimer = 0;
    float lastSyncedHealth = 100, lastSyncedScore = 0, lastSyncedFelony = 0;
    bool lastSyncedBusted = false, lastSyncedAlive = true;

    void MakeSpawnPoint();
    void SwitchHeadlights(VOKA_CarController& car) const;
    void OnAISpawned(Ref<VOKA_CarController> car); // rivals, suspects

    void OnLocalPlayerBusted(Ref<TARV_Player> busted);
    void OnLocalPlayerReleased(Ref<TARV_Player> released);
    void OnLocalPlayerWrecked(Ref<TARV_Player> wrecked);
    Routine SynchronizedMissionShutdown(Ref<ATARV_Mission> mission);
    void OnMissionCompleted();
    void OnGameStateChanged(GameState newState);
};
