#pragma once
// A client's side of lobby and room: states, players, properties, and what happens in the room as records. Knows no
// nodes.
#include "engine/net/LinkSim.h"
#include "engine/net/NetClock.h"

#include <functional>
#include <optional>

class NetSettings;

enum class NetState {
    Created, Disconnected, Connecting, Disconnecting,
    OnMaster, // connected, in no lobby and no room
    JoiningLobby, InLobby, JoiningRoom, LeavingRoom, InRoom
};

struct Player {
    int number = -1; // from 1, never used again in a room; -1 outside rooms
    std::string nickname, userId;
    bool master = false, local = false;
    bool inactive = false; // left; the record stays until this client leaves
    PropMap props;
};

struct Room {
    std::string name;
    int capacity = 0;
    bool visible = true, open = true, cleanUp = true;
    PropMap props;
    std::string scene;
    Player* master = nullptr;
    std::vector<Player*> players; // by number
    int Count() const { return int(players.size()); }
    Player* Find(int number) const; // null when it is not in the room
    std::vector<Player*> Others() const;
};

struct NetEvent {
    enum Kind {
        // told to everybody
        ServerConnected, ServerDisconnected, LobbyJoined, LobbyLeft, RoomListChanged, RoomCreated, RoomJoined, RoomLeft,
        RoomCreateFailed, RoomJoinFailed, RandomJoinFailed, PlayerEntered, PlayerLeft, MasterSwitched,
        PlayerPropsChanged, RoomPropsChanged,
        // what happens to the room's objects
        Spawn, Despawn, Call, Owner, Scene, Stream
    } kind;
    Cause cause = Cause::ClientRequest;
    int code = 0;        // of a failure
    std::string text;    // of a failure; name of a template, call or scene
    Player* player = nullptr;
    PropMap changes;

    int sender = 0;      // actor number
    double sentTime = 0; // s, the service's clock
    int view = 0, count = 0, owner = 0; // first view, views, 0 = the room
    Vec3 position;
    Quat rotation;
    Bytes bytes;         // arguments, records
};

struct MessageInfo { // stamped by the service
    Player* sender = nullptr; // none when it left
    int number = 0;           // of the sender, known in any case
    double sentTime = 0;      // s, the service's clock
};

class Session {
public:
    explicit Session(std::unique_ptr<Transport> transport = nullptr);
    virtual ~Session();
    void UseTransport(std::unique_ptr<Transport>); // before connecting

    NetState GetState() const { return state; }
    bool Connected() const { return state >= NetState::OnMaster; }
    bool Ready() const { return state == NetState::OnMaster || InLobby() || InRoom(); }
    bool InLobby() const { return state == NetState::InLobby; }
    bool InRoom() const { return state == NetState::InRoom; }
    bool IsMaster() const { return InRoom() && local.master; }
    Player& Local() { return local; }
    Room* CurrentRoom() { return InRoom() ? &*room : nullptr; }
    const std::vector<RoomInfo>& RoomList() const { return roomList; } // with those gone since the last one

    // Read-outs
    const std::string& Region() const { return region; }
    std::string_view ServerKind() const { return InRoom() ? "game server" : "master server"; }
    int Ping() const { return int(std::lround(clock.ping * 1000)); } // ms
    int64_t BytesIn() const { return bytesIn; }
    int64_t BytesOut() const { return bytesOut; }
    int PlayersOnline() const { return playersOnline; }
    int RoomCount() const { return roomCount; }
    double ServerTime() const { return clock.At(Now()); }
    int SendRate() const { return sendRate; }
    int StreamRate() const { return streamRate; }

    // Requests: false with a line in the log when refused now; else notifications answer.
    void SetNickname(std::string);
    bool Connect(const NetSettings&);
    void Disconnect();
    bool ReconnectAndRejoin(); // always false: rooms keep no places
    bool JoinLobby();
    bool LeaveLobby();
    bool CreateRoom(std::string name = {}, RoomOptions options = {});
    bool JoinOrCreateRoom(std::string name, RoomOptions options = {});
    bool JoinRoom(std::string name);
    bool JoinRandomRoom(PropMap filter = {}, uint8_t capacity = 0); // capacity 0: any
    bool LeaveRoom(bool keepSlot = false);                          // no places are kept
    bool SetPlayerProps(PropMap); // of the local player; merges, an empty value removes
    bool SetRoomProps(PropMap);
    bool Kick(const Player&);
    void SetRates(int sendsPerSecond, int streamsPerSecond);
    void SetLinkSim(LinkSimSettings);
    const LinkSimSettings& GetLinkSim() const { return linkSim; }
    bool SetOffline(bool on); // a room without a service
    bool Offline() const { return offline; }

    bool queueRunning = true;       // false: nothing that came in is delivered
    virtual void Dispatch();        // delivers, at the start of a frame
    void Flush();                   // sends what waits
    std::function<void(const NetEvent&)> onEvent;

protected:
    virtual void Deliver(const NetEvent& event);
    virtual void RoomEnded() {} // after everybody heard that the room is left
    virtual std::string SceneForNewRoom() const { return {}; }

    // Events of the room. The service checks, orders and passes them on.
    void SendSpawn(int firstView, const std::vector<Ownership>&, bool roomOwned, std::string_view name, Vec3, Quat);
    void SendDespawn(int firstView);
    void SendCall(int view, std::string_view name, CallTarget, int actor, const Bytes& arguments);
    void SendOwner(int view, int actor);
    void SendScene(const std::string& path); // all that was kept of the old one is void
    void SendStream(const Bytes& records, bool reliable);
    bool StreamDue(); // once each 1/stream rate

    bool DropSuspendedRoom(); // without a word; false: there is none
    double Now() const;
    bool held = false;        // a scene loads: the queue waits
    uint32_t sceneCount = 0;

private:
    struct Item { // of the queue: a message, or an event that is ready
        Bytes message;
        std::optional<NetEvent> event;
        bool passesPause = false;
    };
    bool Refuse(std::string_view request) const;
    bool RequestRoom(Message request, ByteWriter&&);
    bool RequestNewRoom(std::string name, RoomOptions, bool joinPresent);
    bool OpenOffline(std::string name, const RoomOptions&);
    bool Sendable(const PropMap& present, const PropMap& changes) const;
    void Greet();
    void Send(ByteWriter&&, NetChannel = NetChannel::Ordered, bool atOnce = true);
    void Announce(NetEvent event) { Deliver(event); }
    void Later(NetEvent event, bool passesPause = false);

    void Receive();
    void Take(Transport::Event&);
    void Run(Item&);
    void SendWaiting();
    void Ended(Cause);
    void SendPings();
    void MeasureRegions();

    // Messages in their order (Session_Messages.cpp)
    void Handle(Message, ByteReader&);
    void TakeRefusal(ByteReader&);
    void TakeRoomList(ByteReader&);
    void TakeJoined(ByteReader&);
    Player* TakePlayer(ByteReader&);
    void TakePlayerOut(ByteReader&);
    void TakeProps(Message, ByteReader&);
    void TakeRoomEvent(Message, ByteReader&);
    void SetMaster(int number);
    void EndRoom();

    struct Probe { // an address whose distance is measured
        std::string region;
        NetAddress address;
        std::unique_ptr<Transport> line;
        double start = 0, answered = -1;
    };

    std::unique_ptr<Transport> transport;
    NetState state = NetState::Created, before = NetState::Created; // before the request under way
    Player local;
    std::optional<Room> room;
    std::vector<std::unique_ptr<Player>> known; // other players of this room, also those who left
    std::vector<RoomInfo> roomList;
    std::deque<Item> queue;
    std::vector<std::pair<NetChannel, Bytes>> outbox;
    std::vector<Probe> probes;
    NetAddress address;
    std::string application, region;
    uint64_t token;

    LinkSimSettings linkSim;
    LinkSim in, out;
    NetClock clock;
    int pingsSent = 0;
    double nextPing = 0, nextFlush = 0, nextStream = 0, nextComplaint = 0;
    int sendRate = 30, streamRate = 20;
    int64_t bytesIn = 0, bytesOut = 0;
    int playersOnline = 0, roomCount = 0;

    bool endingRoom = false;
    bool ending = false;    // the line is gone, the news is in the queue
    int ownRoomChanges = 0; // on their way to the service and back
    bool offline = false;
    double suspendedUntil = 0; // above 0: the connection timed out in a room whose objects still stand
    uint64_t dispatches = 0, joinNotBefore = 0;
};
