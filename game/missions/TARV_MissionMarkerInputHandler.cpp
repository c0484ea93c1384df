#include "game/missions/TARV_MissionMarkerInputHandler.h"
#include "engine/core/Clock.h"
#include "engine/ui/ScreenOwner.h"
#include "game/core/ATARV_Manager.h"
#include "game/core/TARV_GameplayManager.h"
#include "game/core/TARV_Player.h"
#include "game/core/TARV_Settings.h"

Ref<TARV_MissionMarkerInputHandler> TARV_MissionMarkerInputHandler::Instance()
{
    if (const Ref<TARV_MissionMarkerInputHandler> present = FoundInScene<TARV_MissionMarkerInputHandler>())
        return present;
    return NewNode("TARV_MissionMarkerInputHandler")->Add<TARV_MissionMarkerInputHandler>();
}

void TARV_MissionMarkerInputHandler::Interact()
{
    if (Clock::timeScale == 0) return; // paused, or somebody takes a photo
    if (currentMultiplayerMarker) currentMultiplayerMarker->OnConfirmStartMission();
}

void TARV_MissionMarkerInputHandler::OnEnteredMultiplayerMarker(Ref<TARV_Marker_MultiplayerMission> marker)
{
    currentMultiplayerMarker = marker;
    lastPromptTime = Clock::time;
}

void TARV_MissionMarkerInputHandler::OnExitedMultiplayerMarker(Ref<TARV_Marker_MultiplayerMission> marker)
{
    if (currentMultiplayerMarker == marker) currentMultiplayerMarker = {};
}

void TARV_MissionMarkerInputHandler::FindLocalPlayer()
{
    const Ref<TARV_GameplayManager> gameplay = TARV_GameplayManager::Instance();
    if (gameplay && gameplay->player) localPlayer = gameplay->player;
}

void TARV_MissionMarkerInputHandler::Frame()
{
    if (!localPlayer) FindLocalPlayer();
    if (!currentMultiplayerMarker) return;
    if (!localPlayer || localPlayer->OnMission() || !currentMultiplayerMarker->playerInZone) {
        currentMultiplayerMarker = {};
        return;
    }
    const Ref<TARV_Settings> settings = TARV_Settings::Instance();
    const bool pressed = (settings && Keyboard::WentDown(settings->missionConfirmKey)) || Gamepad::WentDown(padButton);
    if (pressed && !ScreenOwner::TakesKeys()) Interact();
    if (showPrompt && Clock::time - lastPromptTime > PROMPT_INTERVAL) lastPromptTime = Clock::time;
}
