// Requests: connecting, lobby, rooms, properties, offline mode.
#include "engine/net/Session.h"
#include "engine/core/Log.h"
#include "engine/net/EnetTransport.h"
#include "engine/net/NetSettings.h"

#include <algorithm>
#include <random>
#include <utility>

static uint64_t NewToken() // tells the service that a new connection replaces an old one
{
    std::random_device random;
    return uint64_t{random()} << 32 | random();
}

// Cuts between characters, not within one.
static std::string Shortened(std::string text, size_t longest)
{
    if (text.size() <= longest) return text;
    while (longest > 0 && (text[longest] & 0xc0) == 0x80) --longest;
    text.resize(longest);
    return text;
}

Session::Session(std::unique_ptr<Transport> t) : transport(std::move(t)), token(NewToken())
{
    if (!transport) transport = std::make_unique<EnetTransport>();
    local.local = true;
}
Session::~Session() = default;

void Session::UseTransport(std::unique_ptr<Transport> t) { transport = std::move(t); }
double Session::Now() const { return transport->Now(); }

void Session::Deliver(const NetEvent& event)
{
    if (onEvent) onEvent(event);
}
void Session::Later(NetEvent event, bool passesPause) { queue.push_back({{}, std::move(event), passesPause}); }

bool Session::Refuse(std::string_view request) const
{
    constexpr std::string_view states[] = {"before the first connection",
                                           "while disconnected",
                                           "while connecting",
                                           "while disconnecting",
                                           "outside a lobby and a room",
                                           "while joining the lobby",
                                           "in the lobby",
                                           "while joining a room",
                                           "while leaving a room",
                                           "in a room"};
    LogWarning("Network: \"" + std::string(request) + "\" is not possible " + std::string(states[int(state)]) + ".");
    return false;
}

// ---- connecting ----

bool Session::Connect(const NetSettings& settings)
{
    if (offline || (state != NetState::Created && state != NetState::Disconnected)) return Refuse("connect");
    if (!IsApplicationId(settings.applicationId) || settings.regions.empty()) {
        LogWarning("Network: the settings name no application or no region.");
        return false;
    }
    std::vector<Probe> distinct;
    for (const NetSettings::Region& entry : settings.regions) {
        if (!settings.fixedRegion.empty() && entry.code != settings.fixedRegion) continue;
        NetAddress where{entry.host, uint16_t(entry.port)};
        if (!NetSettings::server.empty()) where = NetAddress::Read(NetSettings::server, usualServicePort);
        if (std::none_of(distinct.begin(), distinct.end(), [&](const Probe& p) { return p.address == where; }))
            distinct.push_back({entry.code, where, nullptr});
    }
    if (distinct.empty()) {
        LogWarning("Network: there is no region \"" + settings.fixedRegion + "\".");
        return false;
    }
    if (suspendedUntil > 0) suspendedUntil = Now();
    application = settings.applicationId;
    state = NetState::Connecting;
    ending = false;
    region = distinct.front().region;
    address = distinct.front().address;
    in.Clear(), out.Clear();
    if (distinct.size() == 1) transport->Open(address);
    else {
        for (Probe& probe : distinct) {
            probe.line = transport->Another();
            probe.start = Now();
            probe.line->Open(probe.address);
        }
        probes = std::move(distinct);
    }
    return true;
}

// The address that answers soonest; the others get a moment longer than the first.
void Session::MeasureRegions()
{
    bool all = true;
    double soonest = 1e9;
    const Probe* best = nullptr;
    for (Probe& probe : probes) {
        Transport::Event event;
        while (probe.answered < 0 && probe.line->Next(event))
            if (event.kind != Transport::Event::Received)
                probe.answered = event.kind == Transport::Event::Opened ? Now() - probe.start : 1e9;
        if (probe.answered < 0) all = false;
        else if (probe.answered < soonest) soonest = probe.answered, best = &probe;
    }
    const double waited = Now() - probes.front().start;
    if (!all && waited < (best ? std::min(3., 2 * soonest + 0.1) : 6.)) return;
    if (best) {
        region = best->region;
        address = best->address;
    }
    probes.clear();
    transport->Open(address);
}

void Session::Greet()
{
    ByteWriter hello = Start(Message::Hello);
    hello.Write(netLimits::protocolVersion);
    PutText(hello, application);
    PutText(hello, region);
    hello.Write(token);
    PutText(hello, local.nickname);
    Send(std::move(hello));
}

void Session::Disconnect()
{
    if (offline) {
        if (room) LeaveRoom();
        return;
    }
    if (suspendedUntil > 0) suspendedUntil = Now();
    if (state <= NetState::Disconnected || state == NetState::Disconnecting) return;
    state = NetState::Disconnecting;
    probes.clear();
    Flush();
    transport->Close();
    queue.clear();
    Later({.kind = NetEvent::ServerDisconnected, .cause = Cause::ClientRequest}, true);
}

bool Session::ReconnectAndRejoin()
{
    LogMessage("Network: rooms keep no places; connect and join by name.");
    return false;
}

void Session::SetNickname(std::string name)
{
    local.nickname = Shortened(std::move(name), netLimits::nickname);
    if (!Connected() || offline) return;
    ByteWriter message = Start(Message::Nickname);
    PutText(message, local.nickname);
    Send(std::move(message));
}

// ---- lobby and rooms ----

bool Session::JoinLobby()
{
    if (state != NetState::OnMaster || offline) return Refuse("join the lobby");
    state = NetState::JoiningLobby;
    Send(Start(Message::JoinLobby));
    return true;
}

bool Session::LeaveLobby()
{
    if (state != NetState::InLobby) return Refuse("leave the lobby");
    state = NetState::OnMaster;
    Send(Start(Message::LeaveLobby));
    Later({.kind = NetEvent::LobbyLeft});
    return true;
}

bool Session::RequestRoom(Message request, ByteWriter&& message)
{
    if (offline || (state != NetState::OnMaster && state != NetState::InLobby))
        return Refuse(request == Message::Create ? "create a room" : "join a room");
    before = std::exchange(state, NetState::JoiningRoom);
    Send(std::move(message));
    return true;
}

bool Session::RequestNewRoom(std::string name, RoomOptions options, bool joinPresent)
{
    name = Shortened(std::move(name), netLimits::roomName);
    if (!Sendable({}, options.props)) return false;
    if (offline) return OpenOffline(std::move(name), options);
    ByteWriter out = Start(Message::Create);
    PutText(out, name);
    out.Write(uint8_t{joinPresent});
    out.Write(uint8_t(options.capacity & 0xff));
    out.Write(uint8_t(options.visible | options.open << 1 | options.cleanUp << 2 | options.publishUserIds << 3));
    PutProps(out, options.props);
    options.listedKeys.resize(std::min<size_t>(options.listedKeys.size(), 255));
    out.Write(uint8_t(options.listedKeys.size()));
    for (const std::string& key : options.listedKeys) PutText(out, key);
    PutText(out, SceneForNewRoom());
    return RequestRoom(Message::Create, std::move(out));
}

bool Session::CreateRoom(std::string name, RoomOptions options)
{
    return RequestNewRoom(std::move(name), std::move(options), false);
}
bool Session::JoinOrCreateRoom(std::string name, RoomOptions options)
{
    return RequestNewRoom(std::move(name), std::move(options), true);
}

bool Session::JoinRoom(std::string name)
{
    ByteWriter out = Start(Message::Join);
    PutText(out, Shortened(std::move(name), netLimits::roomName));
    return RequestRoom(Message::Join, std::move(out));
}

bool Session::JoinRandomRoom(PropMap filter, uint8_t capacity)
{
    if (!Sendable({}, filter)) return false;
    ByteWriter out = Start(Message::JoinRandom);
    PutProps(out, filter);
    out.Write(capacity);
    return RequestRoom(Message::JoinRandom, std::move(out));
}

bool Session::LeaveRoom(bool)
{
    if (!InRoom()) return Refuse("leave the room");
    state = NetState::LeavingRoom;
    if (offline) Later({.kind = NetEvent::RoomLeft});
    else Send(Start(Message::Leave));
    return true;
}

bool Session::Kick(const Player& player)
{
    if (!IsMaster() || player.local) return Refuse("send a player away");
    ByteWriter out = Start(Message::Kick);
    out.Write(int32_t{player.number});
    Send(std::move(out));
    return true;
}

// What the service would take for an attack never leaves.
bool Session::Sendable(const PropMap& present, const PropMap& changes) const
{
    PropMap merged = present;
    Merge(merged, changes);
    bool fits = SizeOf(merged) <= netLimits::playerProps;
    for (const auto& [key, value] : changes) {
        const auto* text = std::get_if<std::string>(&value);
        fits = fits && key.size() <= 256 && (!text || text->size() <= 4 << 10);
    }
    if (!fits) LogWarning("Network: these properties are too large and were not set.");
    return fits;
}

bool Session::SetPlayerProps(PropMap changes)
{
    if (!InRoom()) return Refuse("set player properties");
    if (!Sendable(local.props, changes)) return false;
    Merge(local.props, changes); // readable at once; the notification waits for the service
    ByteWriter out = Start(Message::PlayerProps);
    PutProps(out, changes);
    if (offline) Later({.kind = NetEvent::PlayerPropsChanged, .player = &local, .changes = std::move(changes)});
    else Send(std::move(out), NetChannel::Ordered, false);
    return true;
}

bool Session::SetRoomProps(PropMap changes)
{
    if (!InRoom()) return Refuse("set room properties");
    if (!Sendable(room->props, changes)) return false;
    Merge(room->props, changes);
    ByteWriter out = Start(Message::RoomProps);
    PutProps(out, changes);
    if (offline) Later({.kind = NetEvent::RoomPropsChanged, .changes = std::move(changes)});
    else ++ownRoomChanges, Send(std::move(out), NetChannel::Ordered, false);
    return true;
}

void Session::SetRates(int sends, int streams)
{
    sendRate = std::clamp(sends, 1, 1000);
    streamRate = std::clamp(streams, 1, 1000);
}

void Session::SetLinkSim(LinkSimSettings s)
{
    linkSim = {std::clamp(s.lagIn, 0, 500), std::clamp(s.lagOut, 0, 500), std::clamp(s.lossIn, 0, 50),
               std::clamp(s.lossOut, 0, 50)};
}

// ---- a room without a service ----

bool Session::SetOffline(bool on)
{
    if (on == offline) return true;
    if (on && state > NetState::Disconnected) {
        LogError("Network: offline mode can't begin while connected.");
        return false;
    }
    if (!on && room) {
        state = NetState::Disconnected;
        queue.clear();
        Later({.kind = NetEvent::RoomLeft}, true);
    }
    offline = on;
    return true;
}

bool Session::OpenOffline(std::string name, const RoomOptions& options)
{
    if (state > NetState::Disconnected) return Refuse("create a room");
    if (suspendedUntil > 0) EndRoom();
    before = std::exchange(state, NetState::JoiningRoom);
    ByteWriter joined = Start(Message::Joined);
    joined.Write(uint8_t{1});
    PutText(joined, name.empty() ? "Offline" : name);
    joined.Write(uint8_t(options.capacity & 0xff));
    joined.Write(uint8_t(options.visible | options.open << 1 | options.cleanUp << 2));
    PutProps(joined, options.props);
    joined.Write(int32_t{1});
    joined.Write(int32_t{1});
    joined.Write(uint32_t{0});
    PutText(joined, SceneForNewRoom());
    joined.Write(uint16_t{0});
    queue.push_back({std::move(joined.bytes), {}, false});
    return true;
}
