#pragma once
#include "engine/core/Event.h"
#include "engine/core/Log.h"
#include "game/core/TARV_GameStates.h"
#include <string_view>

class Node;
class TARV_Marker_Multiplayer;
class TARV_Marker_MultiplayerMission;
class TARV_Player;

// What the parts of the game announce, without knowing who listens. Each is raised by the function of its name, which
// also writes a line to the game's log. Listeners add themselves when enabled and remove themselves when disabled.
struct TARV_Events {
    using Text = std::string_view;

    static inline Event<> OnMoneyChanged;
    static inline Event<> OnVehicleChangedMM; // in the garage
    static inline Event<TARV_GameStates::GameState> OnGameStateChanged;
    static inline Event<> OnMissionStarted, OnMissionCountdownStarted, OnMissionChanged, OnMissionCompleted;
    static inline Event<Ref<TARV_Player>> OnLocalPlayerSpawned, OnLocalPlayerWrecked, OnLocalPlayerBusted,
        OnLocalPlayerReleased;
    static inline Event<float> OnCollision; // N·s
    static inline Event<> OnQualityChanged, OnAudioChanged;
    static inline Event<> OnPaused, OnResumed, OnMainMenu;
    static inline Event<Text, LogKind> OnDebugLog; // without the log's colour markup

    static inline Event<> OnNetworkConnectionStarted, OnNetworkConnected;
    static inline Event<Text> OnNetworkDisconnected; // cause
    static inline Event<bool> OnNetworkModeChanged;  // true: multiplayer
    static inline Event<> OnNetworkLobbyJoined;
    static inline Event<Text> OnNetworkRoomJoined; // its name
    static inline Event<> OnNetworkRoomLeft;
    static inline Event<Text> OnNetworkRoomCreationFailed, OnNetworkRoomJoinFailed; // error
    static inline Event<Text> OnNetworkPlayerJoined, OnNetworkPlayerLeft;           // player's name
    static inline Event<Ref<Node>> OnNetworkPlayerSpawned;
    static inline Event<Text> OnNetworkMasterClientChanged; // new master's name
    static inline Event<Text, bool> OnNetworkPlayerReadyStatusChanged;

    static inline Event<Ref<TARV_Marker_Multiplayer>> OnMultiplayerMarkerEntered, OnMultiplayerMarkerExited;
    static inline Event<Ref<TARV_Marker_MultiplayerMission>> OnMarkerCooldownEnded;

    static void Event_OnMoneyChanged();
    static void Event_OnVehicleChangedMM();
    static void Event_GameStateChanged(TARV_GameStates::GameState gameState);
    static void Event_OnMissionStarted();
    static void Event_OnMissionCountdownStarted();
    static void Event_OnMissionChanged();
    static void Event_OnMissionCompleted();
    static void Event_OnLocalPlayerSpawned(Ref<TARV_Player> player);
    static void Event_OnLocalPlayerWrecked(Ref<TARV_Player> player);
    static void Event_OnLocalPlayerBusted(Ref<TARV_Player> player);
    static void Event_OnLocalPlayerReleased(Ref<TARV_Player> player);
    static void Event_OnCollision(float impulse);
    static void Event_OnQualityChanged();
    static void Event_OnAudioChanged();
    static void Event_OnPaused();
    static void Event_OnResumed();
    static void Event_OnMainMenu();
    static void Event_OnDebugLog(Text message, LogKind logType) { OnDebugLog.Raise(message, logType); }
    static void Event_OnNetworkConnectionStarted();
    static void Event_OnNetworkConnected();
    static void Event_OnNetworkDisconnected(Text cause);
    static void Event_OnNetworkModeChanged(bool isMultiplayer);
    static void Event_OnNetworkLobbyJoined();
    static void Event_OnNetworkRoomJoined(Text roomName);
    static void Event_OnNetworkRoomLeft();
    static void Event_OnNetworkRoomCreationFailed(Text error);
    static void Event_OnNetworkRoomJoinFailed(Text error);
    static void Event_OnNetworkPlayerJoined(Text playerName);
    static void Event_OnNetworkPlayerLeft(Text playerName);
    static void Event_OnNetworkPlayerSpawned(Ref<Node> player);
    static void Event_OnNetworkMasterClientChanged(Text newMasterName);
    static void Event_OnNetworkPlayerReadyStatusChanged(Text playerName, bool isReady);
    static void Event_OnMultiplayerMarkerEntered(Ref<TARV_Marker_Multiplayer> marker);
    static void Event_OnMultiplayerMarkerExited(Ref<TARV_Marker_Multiplayer> marker);
    static void Event_OnMarkerCooldownEnded(Ref<TARV_Marker_MultiplayerMission> marker);
};
