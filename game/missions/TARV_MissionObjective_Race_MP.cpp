#include "game/missions/TARV_MissionObjective_Race_MP.h"
#include "engine/core/NumberText.h"
#include "engine/physics/Body.h"
#include "game/core/TARV.h"
#include "game/core/TARV_Events.h"
#include "game/core/TARV_GameplayManager.h"
#include "game/core/TARV_Player.h"
#include "game/missions/TARV_MissionObjectivePosition.h"
#include "game/missions/TARV_MissionObjective_Race_Finisher_MP.h"
#include "game/missions/TARV_RacePositioner.h"
#include "traffic_ai/driver/VOKA_AI.h"
#include "traffic_ai/driver/VOKA_AIWaypointsContainer.h"
#include "vehicle/core/VOKA.h"
#include "vehicle/core/VOKA_CarController.h"

static Ref<TARV_Player> LocalPlayer()
{
    const Ref<TARV_GameplayManager> gameplay = TARV_GameplayManager::Instance();
    return gameplay ? gameplay->player : Ref<TARV_Player>();
}

void TARV_MissionObjective_Race_MP::SetDefaults()
{
    timeLimited = true;
    time = 90;
}

void TARV_MissionObjective_Race_MP::Enabled()
{
    ATARV_MultiplayerMissionBase::Enabled();
    TARV_Events::OnMissionStarted.Add<&TARV_MissionObjective_Race_MP::OnMissionStarted>(this);
}

void TARV_MissionObjective_Race_MP::Disabled()
{
    TARV_Events::OnMissionStarted.Remove<&TARV_MissionObjective_Race_MP::OnMissionStarted>(this);
    StopCalls();
    skipAIRespawnOnRestart = true;
    ATARV_MultiplayerMissionBase::Disabled();
    skipAIRespawnOnRestart = false;
    DestroySpawnedAIRacers();
    RemoveAllPositioners();
}

void TARV_MissionObjective_Race_MP::OnMissionRestart()
{
    remainingRacers = totalRacers = 0;
    aiRaceInProgress = false;
    if (skipAIRespawnOnRestart) return;
    SpawnAIRacers();
    SetupPositioners();
}

// ---- the game's own racers ----

void TARV_MissionObjective_Race_MP::SpawnAIRacers()
{
    DestroySpawnedAIRacers();
    for (size_t i = 0; i < aiRacerPrefabs.size(); ++i) {
        if (!aiRacerPrefabs[i]) continue;
        Vec3 position;
        Quat rotation;
        if (i < aiSpawnPositions.size() && aiSpawnPositions[i]) {
            position = aiSpawnPositions[i]->Position();
            rotation = aiSpawnPositions[i]->Rotation();
        } else {
            TARV::DebugLogWarning(Format("No AI spawn position for index {0}, using fallback", i));
            if (transportToThisLocation) {
                position = transportToThisLocation->node->Position() - Vec3::Forward() * (10 + 5 * float(i));
                rotation = transportToThisLocation->node->Rotation();
            }
        }
        AddRacer(VOKA::SpawnVOK(aiRacerPrefabs[i], position, rotation, false, false, true));
    }
}

void TARV_MissionObjective_Race_MP::AddRacer(Ref<VOKA_CarController> car)
{
    const Ref<ATARV_Vehicle> racer = car ? car->node->Get<ATARV_Vehicle>() : Ref<ATARV_Vehicle>();
    if (!racer) return;
    spawnedRacers.push_back(racer);
    racer->waypointPath = waypointPath;
    AssignAIWaypointPath(*racer);
    racer->SetControlWithLock(false);
    racer->finished = false;
    if (const Ref<Body> body = car->Rigid()) {
        body->SetVelocity({});
        body->SetAngularVelocity({});
    }
}

void TARV_MissionObjective_Race_MP::AssignAIWaypointPath(ATARV_Vehicle& racer)
{
    const Ref<VOKA_AI> driver = racer.AI();
    if (!driver || !waypointPath || waypointPath->waypoints.empty()) return;
    if (driver->waypointsContainer == waypointPath) return;
    driver->waypointsContainer = waypointPath;
    driver->currentWaypointIndex = driver->GetClosestWaypoint();
}

void TARV_MissionObjective_Race_MP::DestroySpawnedAIRacers()
{
    for (const Ref<ATARV_Vehicle>& racer : spawnedRacers)
        if (racer) Destroy(racer->node);
    spawnedRacers.clear();
}

void TARV_MissionObjective_Race_MP::OnMissionStarted()
{
    if (!IsCurrent()) return;
    missionStarted = true;
    After<&TARV_MissionObjective_Race_MP::SetRacersOff>(0.1f);
}

void TARV_MissionObjective_Race_MP::SetRacersOff()
{
    for (const Ref<ATARV_Vehicle>& racer : spawnedRacers)
        if (racer && racer->node->ActiveInTree() && racer->CarController()) racer->SetControlWithLock(true);
}

void TARV_MissionObjective_Race_MP::AIRacerFinished(Ref<ATARV_Vehicle> aiRacer)
{
    if (aiRacer) aiRacer->Finished();
}

void TARV_MissionObjective_Race_MP::UpdateAIRacerCounts()
{
    totalRacers = int(spawnedRacers.size());
    remainingRacers = int(std::count_if(spawnedRacers.begin(), spawnedRacers.end(), [](const auto& racer) {
        return racer && racer->node->ActiveInTree() && !racer->finished;
    }));
}

// ---- who leads ----

Ref<TARV_RacePositioner> TARV_MissionObjective_Race_MP::EnsurePositioner(Ref<Node> racer)
{
    const Ref<TARV_RacePositioner> present = racer->Get<TARV_RacePositioner>();
    const Ref<TARV_RacePositioner> positioner = present ? present : racer->Add<TARV_RacePositioner>();
    if (positioner->ConfigurePath(waypointPath)) {
        positioner->ResetProgressToStart(); // everybody drives to the first waypoint
        return positioner;
    }
    TARV::DebugLogWarning("EnsurePositioner: Failed to configure positioner for " + racer->name);
    if (!present) Destroy(positioner);
    return {};
}

void TARV_MissionObjective_Race_MP::SetupPositioners()
{
    RemoveAllPositioners();
    if (const Ref<TARV_Player> player = LocalPlayer()) {
        if (const Ref<TARV_RacePositioner> own = EnsurePositioner(player->node)) positioners.push_back(own);
        else TARV::DebugLogWarning("SetupPositioners: Skipped invalid positioner for local player");
    }
    for (const Ref<ATARV_Vehicle>& racer : spawnedRacers) {
        if (!racer || !racer->node->ActiveInTree()) continue;
        if (const Ref<TARV_RacePositioner> its = EnsurePositioner(racer->node)) positioners.push_back(its);
        else TARV::DebugLogWarning("SetupPositioners: Skipped invalid positioner for AI racer " + racer->node->name);
    }
}

void TARV_MissionObjective_Race_MP::RemoveAllPositioners()
{
    for (const Ref<TARV_RacePositioner>& positioner : positioners)
        if (positioner) DestroyNow(positioner); // the next race may begin in this frame
    positioners.clear();
}

int TARV_MissionObjective_Race_MP::UpdateRacePositions()
{
    std::erase_if(positioners, [](const auto& positioner) { return !positioner || !positioner->IsValid(); });
    std::sort(positioners.begin(), positioners.end(),
              [](const auto& a, const auto& b) { return a->totalDistance > b->totalDistance; });
    const Ref<TARV_Player> player = LocalPlayer();
    for (size_t i = 0; player && i < positioners.size(); ++i)
        if (positioners[i]->node == player->node) {
            currentTarget = positioners[i]->currentWaypoint->node->Position();
            return int(i) + 1;
        }
    return 0;
}

// ---- the end ----

void TARV_MissionObjective_Race_MP::Frame()
{
    UpdateAIRacerCounts();
    aiRaceInProgress |= remainingRacers > 0;
    percentage = float(UpdateRacePositions());
    percentageOver = float(positioners.size());
    if (TimeRunsOut()) return Completed(false);
    if (missionStarted && aiRaceInProgress && remainingRacers == 0) Completed(false);
}

void TARV_MissionObjective_Race_MP::PlayerFinished() { Completed(CheckIfPlayerWon()); }

bool TARV_MissionObjective_Race_MP::CheckIfPlayerWon()
{
    for (const Ref<ATARV_Vehicle>& racer : spawnedRacers)
        if (racer && racer->node->ActiveInTree() && racer->finished) return false;
    return positioners.size() < 2 || UpdateRacePositions() <= 1;
}

void TARV_MissionObjective_Race_MP::Completed(bool success)
{
    if (!IsActiveAndEnabled() || missionCompleted) return;
    missionCompleted = true;
    CompleteMission(success);
}

std::vector<std::string> TARV_MissionObjective_Race_MP::CheckErrors()
{
    std::vector<std::string> errors = GetBaseErrors();
    const std::string& name = node->name;
    if (maxPlayersForMission < 2 || maxPlayersForMission > 4)
        errors.push_back("Max players for " + name +
                         " should be between 2 and 4 for optimal multiplayer race experience!");
    if (!waypointPath)
        errors.push_back("Waypoint path is not selected for " + name +
                         ", please select it in the scene or create a new one!");
    else if (waypointPath->GetAllWaypoints(); waypointPath->waypoints.empty())
        errors.push_back("Waypoint path for " + name + " has no waypoints! Please add waypoints to the path.");
    if (!finisher)
        errors.push_back("Finisher is not selected for " + name +
                         ", please select it in the scene or create a new one!");
    return errors;
}
