// The tab's read-outs.
#include "engine/core/Clock.h"
#include "engine/core/NumberText.h"
#include "engine/net/Client.h"
#include "engine/ui/Optional.h"
#include "engine/ui/OptionalControls.h"
#include "game/devtools/TARV_DebugModule_Multiplayer.h"
#include "game/multiplayer/TARV_NetworkManager.h"

using RoomTab = TARV_DebugModule_Multiplayer;

static std::string Described(NetState state)
{
    const auto in = [](const char* colour, std::string_view label) {
        return Format("<color={0}>{1}</color>", colour, label);
    };
    switch (state) {
    case NetState::Created:
    case NetState::Disconnected:
    case NetState::Suspended: return in("red", "Disconnected");
    case NetState::JoiningLobby: return in("yellow", "Joining Lobby...");
    case NetState::InLobby: return in("green", "In Lobby (Ready)");
    case NetState::JoiningRoom: return in("yellow", "Joining/Creating Room...");
    case NetState::InRoom: return in("green", "In Room");
    case NetState::LeavingRoom: return in("yellow", "Leaving Room...");
    case NetState::Connecting: return in("yellow", "Connecting to Master...");
    case NetState::Disconnecting: return in("yellow", "Disconnecting...");
    case NetState::OnMaster: return in("yellow", "Connected to Master");
    }
    return in("white", Text(state));
}

void RoomTab::OnModuleUpdate()
{
    if (!RefreshDue(statsUpdateTimer, 0.5f)) return;
    UpdateNetworkMode();
    UpdateConnectionStatus();
    UpdateRoomInfo();
    UpdatePlayerList();
    UpdateNetworkStats();
    UpdateButtonStates();
}

void RoomTab::UpdateNetworkMode() // other screens and the command line change it too
{
    const Ref<TARV_NetworkManager> network = TARV_NetworkManager::Instance();
    if (!network || !networkModeToggle) return;
    networkModeToggle->SetSilently(network->IsMultiplayer());
    UpdateNetworkModeText(network->IsMultiplayer());
}

void RoomTab::UpdateNetworkModeText(bool isMultiplayer)
{
    Write(networkModeText, isMultiplayer ? "Mode: Multiplayer" : "Mode: SinglePlayer");
}

void RoomTab::UpdateConnectionStatus()
{
    std::string text = "Connection: " + Described(Net().GetState());
    if (Net().Connected()) {
        if (!Net().Region().empty()) text += Format("\nRegion: {0}", Net().Region());
        text += Format("\nServer: {0}", Net().ServerKind());
    }
    Write(connectionStatusText, text);
}

void RoomTab::UpdateRoomInfo()
{
    const Room* const room = Net().CurrentRoom();
    if (!room) return Write(roomInfoText, "Not in room");
    std::string master = "None";
    if (Net().IsMaster()) master = "You";
    else if (room->master && !room->master->nickname.empty()) master = Literal(room->master->nickname);
    Write(roomInfoText, Format("Room: {0}\nPlayers: {1}/{2}\nMaster: {3}\nOpen: {4} | Visible: {5}",
                               Literal(room->name), room->Count(), room->capacity, master, room->open, room->visible));
}

void RoomTab::UpdatePlayerList()
{
    const Room* const room = Net().CurrentRoom();
    if (!room) return Write(playerListText, "Players:\n(Not in room)");
    std::string text = "Players:\n";
    for (const Player* player : room->players)
        text += Format("- {0}{1}{2} [ID: {3}]\n", Literal(player->nickname), player->master ? " (Master)" : "",
                       player->local ? " (You)" : "", player->number);
    Write(playerListText, text);
}

// Since the last refresh, however long the tab was out of sight.
void RoomTab::MeasureRates()
{
    const double seconds = Clock::unscaledTime - std::exchange(measuredAt, Clock::unscaledTime);
    const auto rate = [&](int64_t total, int64_t& before) {
        return int64_t(double(std::max<int64_t>(total - std::exchange(before, total), 0)) / seconds);
    };
    if (seconds <= 0) return;
    bytesSent = rate(Net().BytesOut(), sentBefore);
    bytesReceived = rate(Net().BytesIn(), receivedBefore);
}

void RoomTab::UpdateNetworkStats()
{
    MeasureRates();
    if (!Net().Connected()) return Write(networkStatsText, "Network Stats:\n(Not connected)");
    const auto kilobytes = [](int64_t bytes) { return double(bytes) / 1024; };
    Write(networkStatsText,
          Format("Network Stats:\nPing: {0}ms\nSend Rate: {1}/s\nSerialize Rate: {2}/s\nIn: {3:F1} KB/s\n"
                 "Out: {4:F1} KB/s\nTotal Sent: {5:F1} KB\nTotal Received: {6:F1} KB",
                 Net().Ping(), Net().SendRate(), Net().StreamRate(), kilobytes(bytesReceived), kilobytes(bytesSent),
                 kilobytes(Net().BytesOut()), kilobytes(Net().BytesIn())));
}

void RoomTab::UpdateButtonStates()
{
    const bool connected = Net().Connected(), inLobby = Net().InLobby(), inRoom = Net().InRoom();
    Allow(connectButton, !connected);
    Allow(disconnectButton, connected);
    for (const Ref<Button>& button : {createRoomButton, joinRandomButton, debugRoomButton}) Allow(button, inLobby);
    Allow(joinRoomButton, inLobby && !RoomName().empty());
    Allow(leaveRoomButton, inRoom);
    for (const Ref<Button>& button : {spawnAIButton, kickAllButton}) Allow(button, Net().IsMaster());
    Allow(maxPlayersSlider, !inRoom);
    for (const Ref<Toggle>& toggle : {roomVisibleToggle, roomOpenToggle}) Allow(toggle, !inRoom);
}
