#include "game/multiplayer/TARV_UI_MultiplayerPanel.h"
#include "engine/core/Clock.h"
#include "engine/core/NumberText.h"
#include "engine/math/Random.h"
#include "engine/net/Client.h"
#include "engine/ui/Controls.h"
#include "engine/ui/Optional.h"
#include "engine/ui/TextGraphic.h"
#include "game/core/TARV.h"
#include "game/core/TARV_SaveGameManager.h"
#include "game/multiplayer/TARV_NetworkAvailability.h"
#include "game/multiplayer/TARV_NetworkManager.h"
#include "game/ui/TARV_TutorialManager.h"
#include "game/ui/TARV_UI_Informer.h"

#include <ctime>

using Lesson = TARV_TutorialData::TutorialID;
using Menu = TARV_UI_MultiplayerPanel;

namespace {
constexpr struct {
    const char *label, *code;
} regions[] = {{"Best Region (Auto)", ""},      {"US - USA East", "us"},     {"EU - Europe", "eu"},
               {"Asia", "asia"},                {"JP - Japan", "jp"},        {"AU - Australia", "au"},
               {"USW - USA West", "usw"},       {"SA - South America", "sa"}, {"CAE - Canada East", "cae"},
               {"IN - India", "in"},            {"KR - South Korea", "kr"},  {"TR - Turkey", "tr"},
               {"RU - Russia", "ru"}};
constexpr int usualPlayers = 8, fewestPlayers = 2, mostPlayers = 20;

void Switch(Ref<Node> node, bool on)
{
    if (node) node->SetActive(on);
}
std::string Trimmed(Ref<TextInput> input)
{
    const std::string text = input ? input->GetText() : std::string();
    const size_t first = text.find_first_not_of(" \t"), last = text.find_last_not_of(" \t");
    return first == std::string::npos ? std::string() : text.substr(first, last - first + 1);
}
std::string NewRoomName()
{
    const std::string& nickname = Net().Local().nickname;
    return (nickname.empty() ? "Player" : nickname) + "'s Room " + std::to_string(Random::Range(1000, 9999));
}
std::string TimeText()
{
    const std::time_t now = std::time(nullptr);
    std::tm local{};
    localtime_r(&now, &local);
    char text[24];
    std::strftime(text, sizeof text, "%m/%d/%Y %H:%M:%S", &local);
    return text;
}
} // namespace

int Menu::GetRegionDropdownIndex(std::string code)
{
    for (char& letter : code) letter = letter >= 'A' && letter <= 'Z' ? char(letter + 32) : letter;
    for (int i = 1; i < int(std::size(regions)); ++i)
        if (code == regions[i].code) return i;
    return 0;
}

std::string Menu::GetSelectedRegionCode() const
{
    const int index = regionDropdown ? regionDropdown->Index() : 0;
    return index > 0 && index < int(std::size(regions)) ? regions[index].code : "";
}

void Menu::Created()
{
    const auto wire = [this]<auto Method>(Ref<Button> button) {
        if (button) button->click.Add<Method>(this);
    };
    wire.operator()<&Menu::OnConfirmEnterClicked>(confirmEnterButton);
    wire.operator()<&Menu::OnConfirmCancelClicked>(confirmCancelButton);
    wire.operator()<&Menu::OnQuickJoinClicked>(quickJoinButton);
    wire.operator()<&Menu::OnCreateRoomClicked>(createRoomButton);
    wire.operator()<&Menu::OnBrowseRoomsClicked>(browseRoomsButton);
    wire.operator()<&Menu::ShowJoinByCode>(joinByCodeButton);
    wire.operator()<&Menu::OnBackClicked>(backButton);
    wire.operator()<&Menu::OnConfirmCreateClicked>(confirmCreateButton);
    wire.operator()<&Menu::OnConfirmJoinClicked>(confirmJoinButton);
    wire.operator()<&Menu::RefreshRoomList>(refreshButton);
    for (const Ref<Button>& button : {cancelCreateButton, cancelJoinButton, backFromBrowseButton})
        wire.operator()<&Menu::ShowMainMenu>(button);
    if (maxPlayersSlider) maxPlayersSlider->changed.Add<&Menu::OnMaxPlayersChanged>(this);
    Switch(mainPanel, false);
    Switch(multiplayerConfirmPanel, false);
}

void Menu::Frame()
{
    if (mainPanel && mainPanel->OwnActive()) UpdateConnectionStatus();
}

bool Menu::IsOpen() const
{
    return (mainPanel && mainPanel->OwnActive()) || (multiplayerConfirmPanel && multiplayerConfirmPanel->OwnActive());
}

// ---- opening and closing ----

void Menu::Reset()
{
    waitingForConnection = waitingForLobby = waitingToShowBrowse = isProcessing = false;
    SetButtonsInteractable(true);
}

void Menu::ShowPanel()
{
    if (!TARV_NetworkAvailability::IsConfigured())
        return Inform("Online play is not configured",
                      "Add a Realtime App ID in the TARV setup window to enable multiplayer.");
    Reset();
    Teach(Lesson::Multiplayer_Overview);
    if (!multiplayerConfirmPanel) {
        TARV::DebugLogError("TARV UI Multiplayer Panel: Confirmation panel is not assigned!");
        Inform("Multiplayer confirmation UI not configured!");
        return HidePanel();
    }
    Switch(multiplayerConfirmPanel, true);
    if (!regionDropdown) return;
    std::vector<std::string> labels;
    for (const auto& region : regions) labels.push_back(region.label);
    regionDropdown->SetOptions(std::move(labels));
    regionDropdown->SetSilently(GetRegionDropdownIndex(TARV_SaveGameManager::LoadedData().preferredRegion));
}

void Menu::HidePanel()
{
    Reset();
    quickJoinTimeout.Stop();
    Switch(mainPanel, false);
    Switch(multiplayerConfirmPanel, false);
    for (const Ref<Node>& item : roomItemsList) Destroy(item);
    roomItemsList.clear();
}

void Menu::OnConfirmEnterClicked()
{
    if (!Begin()) return;
    Switch(multiplayerConfirmPanel, false);
    const std::string code = GetSelectedRegionCode();
    TARV_SaveGameManager::LoadedData().preferredRegion = code;
    TARV_SaveGameManager::MarkDirty();
    if (Net().Ready()) return ShowMainPanel();
    const Ref<TARV_NetworkManager> network = TARV_NetworkManager::Instance();
    if (!network) {
        TARV::DebugLogError("TARV_NetworkManager not found in scene!");
        Inform("Network manager not available!");
        return HidePanel();
    }
    Switch(mainPanel, true);
    ShowSection({});
    isProcessing = waitingForConnection = true;
    std::string shown = code.empty() ? "best region" : code;
    if (!code.empty())
        for (char& letter : shown) letter = char(letter - 32);
    ShowLoading("Connecting to " + shown + "...");
    network->ConnectToRegion(code);
    Run(WaitForConnection());
}

Routine Menu::WaitForConnection()
{
    constexpr float patience = 10; // s
    for (float waited = 0; !Net().Ready() && waited < patience && waitingForConnection; waited += Clock::deltaTime)
        co_await NextFrame();
    if (!std::exchange(waitingForConnection, false)) co_return; // closed, or the news came first
    if (Net().Ready()) {
        Inform("Connected successfully!", "You are now connected to Realtime servers.");
        ShowMainPanel();
    } else {
        Inform("Connection failed! Please try again.", "Check your internet connection.");
        HidePanel();
    }
}

void Menu::ShowMainPanel()
{
    Switch(multiplayerConfirmPanel, false);
    Switch(mainPanel, true);
    if (Net().InRoom()) Run(StartMultiplayerGame(0));
    else if (Net().InLobby()) ReadyForRooms();
    else JoinLobbyFirst();
}

void Menu::OnBackClicked()
{
    Net().Disconnect();
    HidePanel();
}

Routine Menu::StartMultiplayerGame(float delay)
{
    if (delay > 0) co_await Seconds(delay);
    HidePanel();
    Inform("Starting " + defaultMissionType + "...");
}

// ---- sections ----

bool Menu::CanUseActionButtons() const
{
    return Net().InLobby() && !waitingForConnection && !waitingForLobby && !isProcessing;
}

void Menu::SetButtonsInteractable(bool on)
{
    for (const Ref<Button>& button :
         {quickJoinButton, createRoomButton, browseRoomsButton, joinByCodeButton, backButton, confirmEnterButton,
          confirmCancelButton, confirmCreateButton, cancelCreateButton, confirmJoinButton, cancelJoinButton,
          refreshButton, backFromBrowseButton})
        if (button) button->SetInteractable(on);
}

void Menu::ShowSection(Ref<Node> section)
{
    for (const Ref<Node>& each :
         {mainMenuSection, createRoomSection, joinByCodeSection, browseRoomsSection, loadingPanel})
        Switch(each, section && each == section);
    isProcessing = false;
    SetButtonsInteractable(CanUseActionButtons());
}

void Menu::ShowMainMenu()
{
    ShowSection(mainMenuSection);
    if (backButton) backButton->SetInteractable(true); // there is always a way out
    UpdateConnectionStatus();
}

void Menu::ShowCreateRoom()
{
    ShowSection(createRoomSection);
    if (privateRoomToggle) privateRoomToggle->SetOn(false);
}

void Menu::ShowJoinByCode()
{
    ShowSection(joinByCodeSection);
    if (roomCodeInput) roomCodeInput->SetText("");
}

void Menu::ShowBrowseRooms()
{
    ShowSection(browseRoomsSection);
    RefreshRoomList();
}

void Menu::ShowLoading(const std::string& text)
{
    Switch(loadingPanel, true);
    Write(loadingText, text);
}
void Menu::HideLoading() { Switch(loadingPanel, false); }

void Menu::ReadyForRooms()
{
    waitingForConnection = waitingForLobby = false;
    ShowMainMenu();
    if (maxPlayersSlider) {
        maxPlayersSlider->SetRange(fewestPlayers, mostPlayers);
        maxPlayersSlider->SetValue(usualPlayers);
    }
    if (roomNameInput) roomNameInput->SetText(NewRoomName());
    OnMaxPlayersChanged();
}

void Menu::OnMaxPlayersChanged()
{
    if (maxPlayersSlider) Write(maxPlayersText, std::to_string(int(maxPlayersSlider->Value())));
}

void Menu::UpdateConnectionStatus()
{
    if (!statusText) return;
    const bool online = Net().Connected();
    statusText->SetColour(online ? Colour{0, 1, 0, 1} : Colour{1, 0, 0, 1});
    if (!online) statusText->SetText("Offline");
    else if (Net().InRoom()) statusText->SetText("In Room: " + Literal(Net().CurrentRoom()->name));
    else statusText->SetText(Net().InLobby() ? "Online - In Lobby" : "Online");
}

// ---- actions ----

bool Menu::Begin()
{
    if (isProcessing) return false;
    isProcessing = true;
    SetButtonsInteractable(false);
    return true;
}

void Menu::JoinLobbyFirst()
{
    waitingForLobby = isProcessing = true;
    SetButtonsInteractable(false);
    ShowLoading("Joining lobby...");
    if (const Ref<TARV_NetworkManager> network = TARV_NetworkManager::Instance()) network->JoinLobby();
    else Net().JoinLobby();
}

// Gives the menu back when nothing can come of it.
bool Menu::MayEnterRoom()
{
    const char* reason = !Net().Ready()                     ? "Not connected to network!"
                         : Net().InRoom()                   ? "Already in a room!"
                         : !TARV_NetworkManager::Instance() ? "Network manager not available!"
                                                            : nullptr;
    if (!reason) return true;
    Inform(reason);
    ShowMainMenu();
    return false;
}

void Menu::OnQuickJoinClicked()
{
    if (!Begin()) return;
    if (!Net().InLobby()) return JoinLobbyFirst();
    if (!MayEnterRoom()) return;
    ShowLoading("Searching for available rooms...");
    quickJoinTimeout.Stop();
    quickJoinTimeout = Run(QuickJoinTimeout());
    TARV_NetworkManager::Instance()->JoinRandomRoom();
    Inform("Searching for available rooms...");
}

Routine Menu::QuickJoinTimeout()
{
    constexpr float patience = 15; // s
    for (float waited = 0; !Net().InRoom() && waited < patience; waited += Clock::deltaTime) co_await NextFrame();
    if (Net().InRoom()) co_return;
    Inform("No rooms found. Try creating your own room!", "Use 'Create Room' to start a new game session.");
    ShowMainMenu();
    TARV::DebugLog(Format("Quick Join timed out after {0} seconds", patience));
}

void Menu::OnCreateRoomClicked()
{
    Teach(Lesson::Multiplayer_CreateRoom);
    ShowCreateRoom();
}

void Menu::OnConfirmCreateClicked()
{
    if (isProcessing) return;
    const std::string name = Trimmed(roomNameInput);
    if (name.empty()) return Inform("Please enter a room name!");
    Begin();
    if (!Net().InLobby()) return JoinLobbyFirst();
    if (!MayEnterRoom()) return;
    ShowLoading("Creating room: " + Literal(name));
    const Ref<TARV_NetworkManager> network = TARV_NetworkManager::Instance();
    const int players = maxPlayersSlider ? int(maxPlayersSlider->Value()) : usualPlayers;
    const std::string mission = network->defaultMissionType.empty() ? defaultMissionType : network->defaultMissionType;
    network->CreateRoomWithOptions(name, {.capacity = std::clamp(players, fewestPlayers, mostPlayers),
                                          .visible = !privateRoomToggle || !privateRoomToggle->IsOn(),
                                          .props = {{"creatorName", Net().Local().nickname},
                                                    {"creationTime", TimeText()},
                                                    {"version", std::string("1.7")},
                                                    {"scene", int32_t{TARV::GetScene()}},
                                                    {"gameStarted", true},
                                                    {"missionType", mission}},
                                          .listedKeys = {"creatorName", "scene", "gameStarted", "missionType"}});
    Inform("Creating room: " + Literal(name), "Other players can now find and join.");
}

void Menu::OnConfirmJoinClicked()
{
    if (isProcessing) return;
    const std::string name = Trimmed(roomCodeInput);
    if (name.empty()) return Inform("Please enter a room code!");
    JoinNamedRoom(name);
}

void Menu::JoinNamedRoom(const std::string& name)
{
    if (!Begin()) return;
    if (!Net().InLobby()) return JoinLobbyFirst();
    if (!MayEnterRoom()) return;
    ShowLoading("Joining room: " + Literal(name));
    TARV_NetworkManager::Instance()->JoinRoom(name);
    Inform("Joining room: " + Literal(name), "Syncing with room data...");
}

void TARV_UI_RoomItem::Join()
{
    if (panel) panel->JoinNamedRoom(roomName);
}

// ---- list of rooms ----

void Menu::OnBrowseRoomsClicked()
{
    if (isProcessing) return;
    Teach(Lesson::Multiplayer_JoinRoom);
    if (!Net().Ready()) {
        Inform("Not connected to network!");
        return ShowMainMenu();
    }
    if (Net().InLobby()) return ShowBrowseRooms();
    JoinLobbyFirst();
    waitingToShowBrowse = true;
    ShowLoading("Loading room list...");
}

void Menu::RefreshRoomList()
{
    for (const Ref<Node>& item : roomItemsList) Destroy(item);
    roomItemsList.clear();
    for (const RoomInfo& room : cachedRoomList)
        if (room.visible && room.open && (!room.capacity || room.players < room.capacity)) AddRoomItem(room);
    if (noRoomsText) noRoomsText->node->SetActive(roomItemsList.empty());
    Write(noRoomsText, cachedRoomList.empty() ? "No rooms available. Create one!" : "No available rooms found.");
}

void Menu::AddRoomItem(const RoomInfo& room)
{
    if (!roomItemPrefab || !roomListContainer) return;
    const Ref<Node> item = Instantiate(roomItemPrefab, roomListContainer);
    item->SetActive(true);
    roomItemsList.push_back(item);
    const int32_t scene = Prop<int32_t>(room.props, "scene", -1);
    const std::string words[] = {Literal(room.name), Format("{0}/{1}", room.players, room.capacity),
                                 scene < 0 ? "Unknown" : TARV_NetworkManager::GetSceneDisplayName(scene), "Join"};
    const std::vector<Ref<TextGraphic>> texts = item->AllInTree<TextGraphic>(Which::All);
    for (size_t i = 0; i < std::min(texts.size(), std::size(words)); ++i) texts[i]->SetText(words[i]);
    const Ref<Button> button = item->InTree<Button>(Which::All);
    if (!button) return;
    const Ref<TARV_UI_RoomItem> joins = item->Add<TARV_UI_RoomItem>();
    joins->panel = this;
    joins->roomName = room.name;
    button->click.Add<&TARV_UI_RoomItem::Join>(joins);
}

// ---- news ----

void Menu::ServerConnected() // also after a room that was left: the menu shows and wants the lobby
{
    if (!IsOpen() || waitingForConnection) return;
    if (!Net().InLobby() && Net().GetState() != NetState::JoiningLobby) JoinLobbyFirst();
}

void Menu::LobbyJoined()
{
    TARV::DebugLog("Successfully joined lobby.");
    if (!IsOpen()) return;
    Switch(mainPanel, true);
    const bool browse = std::exchange(waitingToShowBrowse, false);
    ReadyForRooms();
    if (browse) ShowBrowseRooms();
}

void Menu::RoomListChanged(const std::vector<RoomInfo>& list)
{
    cachedRoomList = list;
    std::erase_if(cachedRoomList, [](const RoomInfo& room) { return room.removed; });
    if (browseRoomsSection && browseRoomsSection->ActiveInTree()) RefreshRoomList();
}

void Menu::RoomJoined()
{
    quickJoinTimeout.Stop();
    HideLoading();
    Inform("Joined: " + Literal(Net().CurrentRoom()->name), "You have successfully joined the multiplayer session.");
    Run(StartMultiplayerGame(1));
}

void Menu::RoomLeft()
{
    quickJoinTimeout.Stop();
    if (!Net().Connected()) return; // the whole connection ended
    Switch(mainPanel, true);
    ReadyForRooms();
}

void Menu::RoomCreateFailed(int, std::string_view text)
{
    ShowMainMenu();
    Inform("Failed to create room: " + std::string(text), "Please try again with a different name.");
}

void Menu::RoomJoinFailed(int, std::string_view text)
{
    quickJoinTimeout.Stop();
    ShowMainMenu();
    Inform("Failed to join room: " + std::string(text), "The room may be full or no longer available.");
}

void Menu::RandomJoinFailed(int, std::string_view) // the network manager opens the new room
{
    quickJoinTimeout.Stop();
    HideLoading();
    Inform("No rooms available. Creating new room...", "A new room is being automatically created.");
}

void Menu::PlayerEntered(Player& player)
{
    Inform(Literal(player.nickname) + " joined the game.",
           Format("Now {0} players in the room.", Net().CurrentRoom()->Count()));
}

void Menu::MasterSwitched(Player& master)
{
    Inform("Host Changed", master.local ? "You are now the Host" : Literal(master.nickname) + " is now the Host");
}

void Menu::ServerDisconnected(Cause cause)
{
    if (IsOpen()) HidePanel();
    else Reset();
    switch (cause) {
    case Cause::ClientRequest: return;
    case Cause::ServerTimeout:
    case Cause::ClientTimeout: Inform("Connection timed out. Please check your internet connection."); break;
    case Cause::ClosedByServer: Inform("Disconnected by server. The room may have been closed."); break;
    case Cause::AuthenticationExpired: Inform("Authentication expired. Please try reconnecting."); break;
    case Cause::ServerFull: Inform("Server is full. Please try again later."); break;
    default: Inform("Connection failed: " + std::string(NameOf(cause))); break;
    }
    TARV::DebugLog("Multiplayer UI: Disconnected - " + std::string(NameOf(cause)));
}
