#pragma once
#include "game/core/ATARV_Component.h"
#include "game/missions/TARV_Marker_MultiplayerMission.h"

// Starts the mission of the marker in which the player stands, by key or button.
class TARV_MissionMarkerInputHandler : public ATARV_Component {
public:
    static constexpr const char* padButton = "buttonWest";
    static constexpr float PROMPT_INTERVAL = 5; // s

    bool showPrompt = true; // keeps the prompt's clock going; the words are the marker's

    // State
    Ref<TARV_Marker_MultiplayerMission> currentMultiplayerMarker;
    Ref<TARV_Player> localPlayer;
    double lastPromptTime = 0; // s of game time

    static Ref<TARV_MissionMarkerInputHandler> Instance(); // created when the scene has none

    bool IsMarkerActive() const { return bool(currentMultiplayerMarker); }
    void Interact();
    void OnEnteredMultiplayerMarker(Ref<TARV_Marker_MultiplayerMission> marker);
    void OnExitedMultiplayerMarker(Ref<TARV_Marker_MultiplayerMission> marker);
    void FindLocalPlayer();

    void Frame() override;

    FIELDS(ATARV_Component, showPrompt)
};
