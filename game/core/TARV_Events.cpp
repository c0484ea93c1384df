#include "game/core/TARV_Events.h"
#include "game/core/TARV.h"
#include "game/core/TARV_Player.h"
#include "game/missions/TARV_Marker_MultiplayerMission.h"
#include "game/multiplayer/TARV_Marker_Multiplayer.h"

// Handlers first, then the line in the log.
using Words = std::initializer_list<std::string_view>;
static std::string Joined(Words words)
{
    std::string line;
    for (std::string_view word : words) line += word;
    return line;
}
template<class... A, class... B> static void Announce(Event<A...>& event, Words words, const B&... arguments)
{
    event.Raise(arguments...);
    TARV::DebugLog(Joined(words));
}
template<class... A, class... B> static void Complain(Event<A...>& event, Words words, const B&... arguments)
{
    event.Raise(arguments...);
    TARV::DebugLogError(Joined(words));
}
template<class T> static std::string NameOf(Ref<T> component) // its object may be gone by now
{
    return component ? component->node->name : std::string();
}

void TARV_Events::Event_OnMoneyChanged() { Announce(OnMoneyChanged, {"Player money changed."}); }
void TARV_Events::Event_OnVehicleChangedMM()
{
    Announce(OnVehicleChangedMM, {"Player vehicle changed in the main menu."});
}
void TARV_Events::Event_GameStateChanged(TARV_GameStates::GameState gameState)
{
    Announce(OnGameStateChanged, {"Game state has been changed to: ", TARV_GameStates::Name(gameState), "."},
             gameState);
}
void TARV_Events::Event_OnMissionStarted() { Announce(OnMissionStarted, {"Mission has been started."}); }
void TARV_Events::Event_OnMissionCountdownStarted()
{
    Announce(OnMissionCountdownStarted, {"Mission has been countdowned."});
}
void TARV_Events::Event_OnMissionChanged() { Announce(OnMissionChanged, {"Mission has been changed."}); }
void TARV_Events::Event_OnMissionCompleted() { Announce(OnMissionCompleted, {"Mission has been completed."}); }

void TARV_Events::Event_OnLocalPlayerSpawned(Ref<TARV_Player> player)
{
    Announce(OnLocalPlayerSpawned, {"Player named ", NameOf(player), " spawned."}, player);
}
void TARV_Events::Event_OnLocalPlayerWrecked(Ref<TARV_Player> player)
{
    Announce(OnLocalPlayerWrecked, {"Player named ", NameOf(player), " wrecked."}, player);
}
void TARV_Events::Event_OnLocalPlayerBusted(Ref<TARV_Player> player)
{
    Announce(OnLocalPlayerBusted, {"Player named ", NameOf(player), " busted."}, player);
}
void TARV_Events::Event_OnLocalPlayerReleased(Ref<TARV_Player> player)
{
    Announce(OnLocalPlayerReleased, {"Player named ", NameOf(player), " released."}, player);
}
void TARV_Events::Event_OnCollision(float impulse) { Announce(OnCollision, {"Player collided."}, impulse); }

void TARV_Events::Event_OnQualityChanged() { Announce(OnQualityChanged, {"Quality has been changed."}); }
void TARV_Events::Event_OnAudioChanged() { Announce(OnAudioChanged, {"Audio has been changed."}); }
void TARV_Events::Event_OnPaused() { Announce(OnPaused, {"Paused the game."}); }
void TARV_Events::Event_OnResumed() { Announce(OnResumed, {"Resumed the game."}); }
void TARV_Events::Event_OnMainMenu() { Announce(OnMainMenu, {"Returned to the main menu."}); }

void TARV_Events::Event_OnNetworkConnectionStarted()
{
    Announce(OnNetworkConnectionStarted, {"Network connection started."});
}
void TARV_Events::Event_OnNetworkConnected() { Announce(OnNetworkConnected, {"Connected to Realtime network."}); }
void TARV_Events::Event_OnNetworkDisconnected(Text cause)
{
    Announce(OnNetworkDisconnected, {"Disconnected from Realtime network. Cause: ", cause}, cause);
}
void TARV_Events::Event_OnNetworkModeChanged(bool isMultiplayer)
{
    Announce(OnNetworkModeChanged, {"Network mode changed to: ", isMultiplayer ? "Multiplayer" : "Single Player"},
             isMultiplayer);
}
void TARV_Events::Event_OnNetworkLobbyJoined() { Announce(OnNetworkLobbyJoined, {"Joined Realtime lobby."}); }
void TARV_Events::Event_OnNetworkRoomJoined(Text roomName)
{
    Announce(OnNetworkRoomJoined, {"Joined room: ", roomName}, roomName);
}
void TARV_Events::Event_OnNetworkRoomLeft() { Announce(OnNetworkRoomLeft, {"Left room."}); }
void TARV_Events::Event_OnNetworkRoomCreationFailed(Text error)
{
    Complain(OnNetworkRoomCreationFailed, {"Room creation failed: ", error}, error);
}
void TARV_Events::Event_OnNetworkRoomJoinFailed(Text error)
{
    Complain(OnNetworkRoomJoinFailed, {"Room join failed: ", error}, error);
}
void TARV_Events::Event_OnNetworkPlayerJoined(Text playerName)
{
    Announce(OnNetworkPlayerJoined, {"Player joined: ", playerName}, playerName);
}
void TARV_Events::Event_OnNetworkPlayerLeft(Text playerName)
{
    Announce(OnNetworkPlayerLeft, {"Player left: ", playerName}, playerName);
}
void TARV_Events::Event_OnNetworkPlayerSpawned(Ref<Node> player)
{
    Announce(OnNetworkPlayerSpawned, {"Network player spawned: ", player ? player->name : ""}, player);
}
void TARV_Events::Event_OnNetworkMasterClientChanged(Text newMasterName)
{
    Announce(OnNetworkMasterClientChanged, {"Master client changed to: ", newMasterName}, newMasterName);
}
void TARV_Events::Event_OnNetworkPlayerReadyStatusChanged(Text playerName, bool isReady)
{
    Announce(OnNetworkPlayerReadyStatusChanged, {"Player ", playerName, " ready status: ", isReady ? "True" : "False"},
             playerName, isReady);
}

void TARV_Events::Event_OnMultiplayerMarkerEntered(Ref<TARV_Marker_Multiplayer> marker)
{
    Announce(OnMultiplayerMarkerEntered, {"Player entered multiplayer marker: ", marker ? marker->DisplayText() : ""},
             marker);
}
void TARV_Events::Event_OnMultiplayerMarkerExited(Ref<TARV_Marker_Multiplayer> marker)
{
    Announce(OnMultiplayerMarkerExited, {"Player exited multiplayer marker: ", marker ? marker->DisplayText() : ""},
             marker);
}
void TARV_Events::Event_OnMarkerCooldownEnded(Ref<TARV_Marker_MultiplayerMission> marker)
{
    Announce(OnMarkerCooldownEnded, {"Marker cooldown ended: ", marker ? marker->missionName : ""}, marker);
}
