#include "game/multiplayer/lobby/VOKA_RealtimeManager.h"
#include "engine/core/NumberText.h"
#include "engine/core/Utf8.h"
#include "engine/math/Random.h"
#include "engine/net/Client.h"
#include "engine/ui/Optional.h"
#include "engine/ui/ScrollView.h"
#include "engine/ui/TextField.h"
#include "game/multiplayer/PlayerWords.h"
#include "game/multiplayer/lobby/DemoRooms.h"
#include "game/multiplayer/lobby/VOKA_RealtimeUIChatLine.h"
#include "game/multiplayer/lobby/VOKA_RealtimeUIRoom.h"
#include "vehicle/input_camera_hud/hud/VOKA_UI_Informer.h"

// Asked for each time: the lobby outlives the scenes, their informers do not.
static void Inform(std::string_view text)
{
    if (const Ref<VOKA_UI_Informer> informer = VOKA_UI_Informer::Instance()) informer->Display(text);
}

void VOKA_RealtimeManager::Created()
{
    if (Instance) return DestroyNow(node);
    Instance = this;
    KeepAcrossLoads(*node->TopParent());
}

void VOKA_RealtimeManager::Started()
{
    Write(status, "Ready to connect");
    nickPanel->SetText("New Player " + Text(Random::Range(0, 99999)));
}

// ---- what the player asks for ----

void VOKA_RealtimeManager::Connect()
{
    const std::string& nickname = nickPanel->GetText();
    if (OneLine(nickname, 3).size() == nickname.size()) Tell("4 Characters Needed At Least");
    else if (Net().Connected()) {
        Show(nickPanel->node, false);
        if (Net().GetState() == NetState::OnMaster) ServerConnected(); // the player had left the lobby
    } else ConnectToServer();
}

void VOKA_RealtimeManager::ConnectToServer()
{
    Tell("Connecting to server");
    Net().SetNickname(nickPanel->GetText());
    if (Net().Connect()) Show(nickPanel->node, false);
}

void VOKA_RealtimeManager::CreateRoom()
{
    Net().JoinOrCreateRoom("New Room " + Text(Random::Range(0, 999)), demoRooms::Options());
}

void VOKA_RealtimeManager::JoinSelectedRoom(Ref<VOKA_RealtimeUIRoom> room)
{
    Net().JoinRoom(room->roomName->GetText());
}
void VOKA_RealtimeManager::ExitRoom() { Net().LeaveRoom(true); }
void VOKA_RealtimeManager::ExitLobby() { Net().LeaveLobby(); }
void VOKA_RealtimeManager::LoadLevel(const std::string& level) { Net().LoadScene(level); }

// ---- what the service answers ----

void VOKA_RealtimeManager::Tell(const std::string& text)
{
    Write(status, text);
    Inform(text);
}

void VOKA_RealtimeManager::ShowPanels(Stage stage)
{
    Show(nickPanel->node, stage == Stage::Nickname);
    Show(browseRoomsPanel, stage == Stage::Lobby);
    Show(createRoomButton, stage == Stage::Lobby);
    Show(exitRoomButton, stage == Stage::Room);
    Show(chatLinesPanel, stage == Stage::Room);
    if (stage != Stage::Room) KeepChatLines(0); // each room brings its own
}

void VOKA_RealtimeManager::ServerConnected()
{
    Write(status, "Entering to lobby");
    Inform("Connected to server, entering lobby");
    Net().JoinLobby();
}

void VOKA_RealtimeManager::ServerDisconnected(Cause cause)
{
    Tell("Disconnected: " + Text(cause));
    ShowPanels(Stage::Nickname);
}

void VOKA_RealtimeManager::LobbyJoined()
{
    Tell("Entered lobby");
    ShowPanels(Stage::Lobby);
    UpdateLobbyStats();
}

void VOKA_RealtimeManager::LobbyLeft()
{
    Write(status, "Exited to lobby");
    ShowPanels(Stage::Nickname);
}

void VOKA_RealtimeManager::Entered(const std::string& how)
{
    Write(status, how);
    Inform(how + ", you can spawn your vehicle from 'Options' menu");
    ShowPanels(Stage::Room);
    LoadLevel(gameplaySceneName);
}

void VOKA_RealtimeManager::RoomLeft()
{
    if (!Net().Connected()) return; // the whole connection ended
    Write(status, "Exited room");
    ShowPanels(Stage::Lobby);
}

void VOKA_RealtimeManager::Refused(std::string_view what, std::string_view why)
{
    Tell(std::string(what) + std::string(why));
    Show(browseRoomsPanel, true);
    Show(createRoomButton, true);
}

// ---- the list of rooms ----

void VOKA_RealtimeManager::UpdateLobbyStats()
{
    Write(totalOnlinePlayers, "Total Online Players: " + Text(Net().PlayersOnline()));
    Write(totalRooms,
          "Total Online Rooms: " + Text(std::max(Net().RoomCount(), int(cachedRoomList.size())))); // the list is newer
    Write(region, "Region: " + Net().Region());
}

void VOKA_RealtimeManager::RoomListChanged(const std::vector<RoomInfo>& rooms)
{
    // The list is complete. Rooms that ended while this player was in one are not named as gone.
    for (const auto& [name, cached] : std::map(cachedRoomList))
        if (std::ranges::find(rooms, name, &RoomInfo::name) == rooms.end()) Unlist(name);
    for (const RoomInfo& room : rooms) {
        if (room.open && room.visible && !room.removed && demoRooms::IsOne(room)) List(room);
        else Unlist(room.name);
    }
    Show(noRoomsYet, roomListEntries.empty());
    UpdateLobbyStats();
}

void VOKA_RealtimeManager::List(const RoomInfo& room)
{
    cachedRoomList[room.name] = room;
    Ref<VOKA_RealtimeUIRoom>& row = roomListEntries[room.name];
    if (!row) row = Instantiate(roomTemplate, roomsContent);
    row->Check(room.name, Text(room.players) + " / " + Text(room.capacity));
}

void VOKA_RealtimeManager::Unlist(const std::string& name)
{
    if (!cachedRoomList.erase(name)) return;
    Destroy(roomListEntries[name]->node);
    roomListEntries.erase(name);
}

// ---- chat ----

void VOKA_RealtimeManager::Chat(Ref<TextInput> inputField)
{
    const std::string text(Trimmed(inputField->GetText()));
    if (text.empty()) return;
    node->Get<NetView>()->Call("RPCChat", Target::AllBuffered, Net().Local().nickname, text);
    inputField->SetText("");
}

// Anybody can write any name into the call; the service knows who sent it.
void VOKA_RealtimeManager::RPCChat(const std::string&, const std::string& text, const MessageInfo& info)
{
    const std::string name = info.sender ? info.sender->nickname : "Player " + Text(info.number);
    const std::string line = OneLine(name, longestChatLine) + " : " + OneLine(text, longestChatLine);
    Instantiate(chatLineTemplate, chatLinesContent)->Line(line);
    KeepChatLines(mostChatLines);
    LayoutNow();
    if (const Ref<ScrollView> view = chatLinesContent->InParents<ScrollView>()) view->SetPosition(0);
}

void VOKA_RealtimeManager::KeepChatLines(int most)
{
    while (chatLinesContent && chatLinesContent->ChildCount() > most) DestroyNow(chatLinesContent->Child(0));
}
