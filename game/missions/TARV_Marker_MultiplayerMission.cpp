#include "game/missions/TARV_Marker_MultiplayerMission.h"
#include "engine/physics/Collider.h"
#include "engine/ui/Optional.h"
#include "game/core/TARV.h"
#include "game/core/TARV_Events.h"
#include "game/core/TARV_GameplayManager.h"
#include "game/core/TARV_Player.h"
#include "game/core/TARV_Settings.h"
#include "game/missions/ATARV_MultiplayerMissionBase.h"
#include "game/missions/DrivenIn.h"
#include "game/missions/TARV_MissionMarkerInputHandler.h"
#include "game/missions/TARV_MissionObjectivePosition.h"
#include "game/missions/TARV_UI_MultiplayerMarkerUI.h"
#include "game/ui/TARV_TutorialManager.h"
#include "game/ui/TARV_UI_Informer.h"
#include "vehicle/core/VOKA.h"
#include "vehicle/core/VOKA_CarController.h"

using Lesson = TARV_TutorialData::TutorialID;

void TARV_Marker_MultiplayerMission::Created()
{
    const Ref<TARV_Settings> settings = TARV_Settings::Instance();
    if (settings && settings->enableAutoLayerManagement) TARV::EnsureLayer(node, settings->layerTARVMarker, true);
    if (!mission)
        TARV::DebugLogError("Mission reference is missing on " + node->name +
                            "! Please assign a multiplayer mission (e.g., TARV_MissionObjective_Trailblazer_MP or "
                            "TARV_MissionObjective_Checkpoint_MP).");
    else if (!mission.As<ATARV_MultiplayerMissionBase>())
        TARV::DebugLogError("Assigned mission on " + node->name +
                            " does not implement ITARV_MultiplayerMission! Mission type: " +
                            std::string(mission->Class().name));
    visualEffects = node->InTree<TARV_MarkerVisualEffects>(Which::All);
    BuildPanel();
    UpdateMarkerUI();
}

void TARV_Marker_MultiplayerMission::Enabled()
{
    TARV_Events::OnMissionCompleted.Add<&TARV_Marker_MultiplayerMission::OnMissionCompleted>(this);
    TARV_Events::OnMissionStarted.Add<&TARV_Marker_MultiplayerMission::OnMissionStarted>(this);
    ShowState();
}

void TARV_Marker_MultiplayerMission::Disabled()
{
    TARV_Events::OnMissionCompleted.Remove<&TARV_Marker_MultiplayerMission::OnMissionCompleted>(this);
    TARV_Events::OnMissionStarted.Remove<&TARV_Marker_MultiplayerMission::OnMissionStarted>(this);
    StopRoutines();
    playerInZone = processingTrigger = false;
    remainingCooldown = 0;
    logicalState = MarkerLogicalState::Ready;
}

void TARV_Marker_MultiplayerMission::Frame()
{
    TurnPanelToCamera();
    ShowCooldown();
}

// ---- the zone ----

void TARV_Marker_MultiplayerMission::TriggerEntered(Ref<Collider> other)
{
    if (processingTrigger || playerInZone || IsOnCooldown()) return;
    const Ref<TARV_Player> player = LocalPlayerOf(other);
    if (!player) return;
    Teach(Lesson::MissionSystem_Overview);
    Teach(Lesson::MissionSystem_Types);
    if (player->OnMission()) return Inform("Complete current mission first!", "Finish or cancel the active mission.");
    processingTrigger = true;
    Run(EnterAfterAFrame(player));
}

Routine TARV_Marker_MultiplayerMission::EnterAfterAFrame(Ref<TARV_Player> player)
{
    co_await NextFrame();
    if (player && !playerInZone && !player->OnMission() && !IsOnCooldown()) EnterMarkerZone();
    processingTrigger = false;
}

void TARV_Marker_MultiplayerMission::EnterMarkerZone()
{
    playerInZone = true;
    UpdateMarkerUI();
    TARV_MissionMarkerInputHandler::Instance()->OnEnteredMultiplayerMarker(this);
    Inform("Press " + GetConfirmKeyName() + " to start " + missionName + "!");
}

void TARV_Marker_MultiplayerMission::TriggerLeft(Ref<Collider> other)
{
    if (playerInZone && LocalPlayerOf(other)) LeaveMarkerZone();
}

void TARV_Marker_MultiplayerMission::LeaveMarkerZone()
{
    playerInZone = false;
    UpdateMarkerUI();
    TARV_MissionMarkerInputHandler::Instance()->OnExitedMultiplayerMarker(this);
}

// ---- the mission ----

void TARV_Marker_MultiplayerMission::OnConfirmStartMission()
{
    if (!playerInZone || IsOnCooldown()) return;
    if (IsMissionInProgress())
        return Inform("Mission already in progress!", "Please wait for the current mission to finish.");
    if (!mission)
        return TARV::DebugLogError("Mission reference missing on marker " + node->name +
                                   "! Please assign a mission in the inspector.");
    logicalState = MarkerLogicalState::Starting;
    StartMissionForLocalPlayer();
    const Ref<TARV_GameplayManager> gameplay = TARV_GameplayManager::Instance();
    if (!gameplay || gameplay->currentMission != mission) logicalState = MarkerLogicalState::Ready;
    UpdateMarkerUI();
}

void TARV_Marker_MultiplayerMission::StartMissionForLocalPlayer()
{
    const Ref<TARV_GameplayManager> gameplay = TARV_GameplayManager::Instance();
    if (!gameplay || !gameplay->player) return TARV::DebugLogError("Local player not found!");
    gameplay->currentMission = mission;
    mission->node->SetActive(true);
    if (!mission)
        return TARV::DebugLogError("The mission of " + node->name + " was destroyed while being switched on!");
    mission->Initialize();
    MoveToMissionLocation();
    TARV::RepairVehicle(gameplay->player);
    SwitchAll(mission->gameobjectsToEnable, true);
    SwitchAll(mission->gameobjectsToDisable, false);
    gameplay->StartMission(mission->startMissionInstantly ? 0 : mission->countDown);
    Inform(missionName, mission->missionStartInfo);
    if (mission->traffic) TARV::DisableTrafficForAWhile();
    else TARV::ToggleTrafficPermanently(false);
    LeaveMarkerZone();
}

void TARV_Marker_MultiplayerMission::MoveToMissionLocation()
{
    if (!mission->transportToThisLocation) return TARV::DebugLogWarning("No spawn position configured!");
    const Node& place = *mission->transportToThisLocation->node;
    VOKA::Transport(TARV_GameplayManager::Instance()->player->CarController(), place.Position(), place.Rotation());
}

void TARV_Marker_MultiplayerMission::OnMissionStarted()
{
    const Ref<TARV_GameplayManager> gameplay = TARV_GameplayManager::Instance();
    if (logicalState != MarkerLogicalState::Starting || !gameplay || gameplay->currentMission != mission) return;
    logicalState = MarkerLogicalState::Running;
    UpdateMarkerUI();
}

void TARV_Marker_MultiplayerMission::OnMissionCompleted()
{
    const Ref<TARV_GameplayManager> gameplay = TARV_GameplayManager::Instance();
    if (mission && gameplay && gameplay->currentMission == mission) StartCooldown();
    else ShowState(); // free again, once the manager is back at its usual mission
}

// ---- rest ----

void TARV_Marker_MultiplayerMission::StartCooldown()
{
    if (IsOnCooldown()) return;
    logicalState = MarkerLogicalState::Cooldown;
    remainingCooldown = markerCooldown;
    Run(CoolDown());
    ShowState();
}

Routine TARV_Marker_MultiplayerMission::CoolDown()
{
    co_await Seconds(markerCooldown);
    logicalState = MarkerLogicalState::Ready;
    remainingCooldown = 0;
    if (const Ref<Collider> zone = node->Get<Collider>()) { // who is inside already enters anew
        zone->SetEnabled(false);
        co_await NextFrame();
        zone->SetEnabled(true);
    }
    Inform(missionName + " marker is available again!");
    ShowState();
    TARV_Events::Event_OnMarkerCooldownEnded(this);
}
