#pragma once
#include "engine/net/NetReceiver.h"
#include "engine/net/NetView.h"
#include <map>

class TextGraphic;
class TextInput;
class VOKA_RealtimeUIChatLine;
class VOKA_RealtimeUIRoom;

// The vehicle package's own small lobby, apart from the game's: a nickname, a list of rooms, and a chat that goes along
// into the scene of the room.
class VOKA_RealtimeManager : public Component, public NetReceiver, public NetCallable {
public:
    static constexpr int mostChatLines = 7, longestChatLine = 100; // characters

    std::string gameplaySceneName = "Gameplay Scene Name";
    Ref<TextInput> nickPanel;
    Ref<Node> browseRoomsPanel, roomsContent, chatLinesPanel, chatLinesContent, noRoomsYet, createRoomButton,
        exitRoomButton;
    Ref<TextGraphic> status, totalOnlinePlayers, totalRooms, region;
    Ref<VOKA_RealtimeUIRoom> roomTemplate;
    Ref<VOKA_RealtimeUIChatLine> chatLineTemplate;

    // State
    std::map<std::string, RoomInfo> cachedRoomList;
    std::map<std::string, Ref<VOKA_RealtimeUIRoom>> roomListEntries;

    static inline Ref<VOKA_RealtimeManager> Instance;

    void Connect();
    void ConnectToServer();
    void UpdateLobbyStats();
    void CreateRoom();
    void JoinSelectedRoom(Ref<VOKA_RealtimeUIRoom> room);
    void Chat(Ref<TextInput> inputField);
    void RPCChat(const std::string& nickName, const std::string& text, const MessageInfo& info);
    void ExitRoom();
    void ExitLobby();
    void LoadLevel(const std::string& level);

    void Created() override;
    void Started() override;

    void ServerConnected() override;
    void ServerDisconnected(Cause cause) override;
    void LobbyJoined() override;
    void LobbyLeft() override;
    void RoomListChanged(const std::vector<RoomInfo>& rooms) override;
    void RoomCreated() override { Entered("Created room"); }
    void RoomJoined() override { Entered("Joined room"); }
    void RoomLeft() override;
    void RoomCreateFailed(int, std::string_view message) override { Refused("Create room failed: ", message); }
    void RoomJoinFailed(int, std::string_view message) override { Refused("Join room failed: ", message); }

    FIELDS(Component, gameplaySceneName, nickPanel, browseRoomsPanel, roomsContent, chatLinesPanel, chatLinesContent,
           noRoomsYet, createRoomButton, exitRoomButton, status, totalOnlinePlayers, totalRooms, region, roomTemplate,
           chatLineTemplate)
    CALLS((RPCChat, FromAnybody, Light))

private:
    enum class Stage { Nickname, Lobby, Room };

    void ShowPanels(Stage stage);
    void Tell(const std::string& text); // on the status line and through the informer
    void Entered(const std::string& how);
    void Refused(std::string_view what, std::string_view why);
    void List(const RoomInfo& room);
    void Unlist(const std::string& name);
    void KeepChatLines(int most);
};
