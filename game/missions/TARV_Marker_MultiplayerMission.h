#pragma once
#include "engine/core/Routine.h"
#include "engine/math/Vec.h"
#include "game/core/ATARV_Component.h"
#include "game/missions/TARV_MarkerVisualEffects.h"
#include <string>

class ATARV_Mission;
class TARV_Player;
class TARV_UI_MultiplayerMarkerUI;

// The sign in the world where a mission starts: drive in, press the key. After a mission it rests for a while.
class TARV_Marker_MultiplayerMission : public ATARV_Component {
public:
    enum class MarkerLogicalState { Ready, Starting, Running, Cooldown };
    using MarkerState = TARV_MarkerVisualEffects::MarkerState;

    Ref<TARV_UI_MultiplayerMarkerUI> panelTemplate;
    Ref<ATARV_Mission> mission;
    std::string missionName = "Multiplayer Challenge",
                missionDescription = "Complete the mission before time runs out!";
    float markerCooldown = 15; // s after a mission

    // State
    bool playerInZone = false;
    MarkerLogicalState logicalState = MarkerLogicalState::Ready;
    float remainingCooldown = 0; // s

    bool IsOnCooldown() const { return logicalState == MarkerLogicalState::Cooldown; }
    bool IsMissionInProgress() const
    {
        return logicalState == MarkerLogicalState::Starting || logicalState == MarkerLogicalState::Running;
    }
    void OnConfirmStartMission(); // the key or the button
    void StartCooldown();

    static std::string GetConfirmKeyName(); // marked up for the screen
    static std::string FormatMissionType(std::string typeName);
    Colour GetStatusColor(MarkerState state) const;

    void Created() override;
    void Enabled() override;
    void Disabled() override;
    void Destroyed() override;
    void Frame() override;
    void TriggerEntered(Ref<Collider> other) override;
    void TriggerLeft(Ref<Collider> other) override;

    FIELDS(ATARV_Component, panelTemplate, mission, missionName, missionDescription, markerCooldown)

private:
    Routine EnterAfterAFrame(Ref<TARV_Player> player);
    void EnterMarkerZone();
    void LeaveMarkerZone();

    void StartMissionForLocalPlayer();
    void MoveToMissionLocation();
    void OnMissionStarted();
    void OnMissionCompleted();
    Routine CoolDown();

    // Looks
    void BuildPanel();
    void UpdateMarkerUI();
    void ShowState(); // colours of the panel and the shapes
    void TurnPanelToCamera();
    void ShowCooldown();
    MarkerState VisibleState() const;

    bool processingTrigger = false; // an entry waits for the next frame
    Ref<TARV_UI_MultiplayerMarkerUI> panel;
    int shownCooldown = -1; // s
    Ref<TARV_MarkerVisualEffects> visualEffects;
};
