#include "engine/net/EnetServer.h"
#include "engine/net/Enet.h"

#include <algorithm>
#include <utility>

namespace {
constexpr size_t commandSize = 192; // bytes that the library takes for each packet or piece, beside its content

template<class Command, class Size> size_t Sum(ENetList& list, Size size)
{
    size_t sum = 0;
    for (auto at = enet_list_begin(&list); at != enet_list_end(&list); at = enet_list_next(at))
        sum += commandSize + size(*reinterpret_cast<const Command*>(at));
    return sum;
}

size_t WaitingOut(ENetPeer& peer)
{
    const auto size = [](const ENetOutgoingCommand& command) { return command.fragmentLength; };
    return Sum<ENetOutgoingCommand>(peer.outgoingCommands, size) +
           Sum<ENetOutgoingCommand>(peer.sentReliableCommands, size);
}

size_t WaitingIn(ENetPeer& peer)
{
    const auto size = [](const ENetIncomingCommand& command) { return command.fragmentCount / 8; };
    size_t sum = peer.totalWaitingData;
    for (ENetChannel& channel : std::span(peer.channels, peer.channelCount))
        sum += Sum<ENetIncomingCommand>(channel.incomingReliableCommands, size) +
               Sum<ENetIncomingCommand>(channel.incomingUnreliableCommands, size);
    return sum;
}
} // namespace

struct EnetServer::Parts {
    struct Line {
        ENetPeer* peer;
        size_t waitingOut = 0; // bytes, when they were last counted
        double endsAt = 0;     // the service is through with it; its last words may take until then
    };
    using Lines = std::map<RoomService::ClientId, Line>;

    RoomService& service;
    ENetHost* host = nullptr;
    Lines lines;
    size_t waitingOut = 0, queuedSinceCount = 0; // bytes; counting walks through all that waits, so it is done seldom
    double ofOneAddress = 0;
    std::map<uint32_t, Allowance> callers; // by address
    static inline thread_local Parts* serving = nullptr; // the library's callback brings none

    static RoomService::ClientId IdOf(const ENetPeer* peer)
    {
        return RoomService::ClientId(reinterpret_cast<uintptr_t>(peer->data));
    }
    static int ENET_CALLBACK Receive(ENetHost*, ENetEvent*);
    bool AdmitFirstPacket(uint32_t address, double now);
    void Take(ENetEvent& event, double now);
    void Queue();
    void Cut(Lines::iterator, const std::string& why);
    void LimitWaitingOut();
    void Watch(double now);
};

// Each first packet takes a place until its sender has failed to answer: ten a second from one address are enough.
bool EnetServer::Parts::AdmitFirstPacket(uint32_t address, double now)
{
    constexpr size_t mostCallers = 10000; // addresses can be forged
    if (callers.size() >= mostCallers) callers.clear();
    return callers.try_emplace(address, 2 * ofOneAddress, 10).first->second.Take(1, now);
}

// Sees every datagram before the library does: 1 drops it.
int ENET_CALLBACK EnetServer::Parts::Receive(ENetHost* host, ENetEvent*)
{
    constexpr int nobody = 0x0fff; // the peer that a first packet is for
    if (host->receivedDataLength < 2) return 1;
    const int peer = (host->receivedData[0] << 8 | host->receivedData[1]) & nobody;
    return peer == nobody && !serving->AdmitFirstPacket(host->receivedAddress.host, enet::Now());
}

void EnetServer::Parts::Take(ENetEvent& event, double now)
{
    if (event.type == ENET_EVENT_TYPE_CONNECT) {
        char address[64] = "unknown";
        enet_address_get_host_ip(&event.peer->address, address, sizeof address);
        const auto id = service.Connected(std::string(address) + ":" + std::to_string(event.peer->address.port), now);
        lines.erase(IdOf(event.peer)); // one that ended in this place without a word
        event.peer->data = reinterpret_cast<void*>(uintptr_t{id});
        enet::SetTimeout(event.peer);
        lines[id] = {event.peer};
    } else if (event.type == ENET_EVENT_TYPE_RECEIVE) {
        service.Receive(IdOf(event.peer), {event.packet->data, event.packet->dataLength}, now);
        enet_packet_destroy(event.packet);
    } else if (event.type == ENET_EVENT_TYPE_DISCONNECT) {
        service.Lost(IdOf(event.peer));
        lines.erase(IdOf(event.peer));
        event.peer->data = nullptr;
    }
}

// Hands the service's answers to the library.
void EnetServer::Parts::Queue()
{
    ENetPacket* shared = nullptr; // one copy of a message for all who get it
    const Bytes* sharedBytes = nullptr;
    const auto packets = service.TakePackets();
    for (const RoomService::Packet& packet : packets) {
        const auto found = lines.find(packet.client);
        if (found == lines.end()) continue;
        Line& line = found->second;
        if (sharedBytes != packet.bytes.get()) {
            if (shared && --shared->referenceCount == 0) enet_packet_destroy(shared);
            sharedBytes = packet.bytes.get();
            shared = enet::NewPacket(sharedBytes->data(), sharedBytes->size(), packet.channel);
            ++shared->referenceCount;
        }
        enet_peer_send(line.peer, enet_uint8(packet.channel), shared);
        queuedSinceCount += sharedBytes->size() + commandSize;
        if (!packet.last) continue;
        enet_peer_disconnect_later(line.peer, 0);
        line.endsAt = enet::Now() + netLimits::timeout;
    }
    if (shared && --shared->referenceCount == 0) enet_packet_destroy(shared);
    if (queuedSinceCount > (1 << 20) + waitingOut / 4) LimitWaitingOut();
}

// At once, with all that waits in it.
void EnetServer::Parts::Cut(Lines::iterator line, const std::string& why)
{
    service.Drop(line->first, why);
    line->second.peer->data = nullptr;
    enet_peer_disconnect_now(line->second.peer, 0);
    lines.erase(line);
}

void EnetServer::Parts::LimitWaitingOut()
{
    queuedSinceCount = waitingOut = 0;
    for (auto& [id, line] : lines) waitingOut += line.waitingOut = WaitingOut(*line.peer);
    while (!lines.empty()) {
        const auto fullest = std::ranges::max_element(lines, {}, [](auto& line) { return line.second.waitingOut; });
        if (fullest->second.waitingOut <= netLimits::waitingOut && waitingOut <= netLimits::waitingOutOfAll) return;
        waitingOut -= fullest->second.waitingOut;
        Cut(fullest, "does not take what is sent to it");
    }
}

void EnetServer::Parts::Watch(double now)
{
    constexpr enet_uint32 patience = 3000; // ms, with one who has not answered yet
    for (ENetPeer& peer : std::span(host->peers, host->peerCount))
        if (peer.state == ENET_PEER_STATE_ACKNOWLEDGING_CONNECT) enet_peer_timeout(&peer, 0, patience, patience);
    for (auto next = lines.begin(); next != lines.end();) {
        const auto line = next++;
        const double endsAt = line->second.endsAt;
        if (WaitingIn(*line->second.peer) >= netLimits::waitingIn)
            Cut(line, "too much waits for a packet that it skips");
        else if (endsAt > 0 && now > endsAt)
            Cut(line, "time-out");
        else
            service.Heard(line->first, now); // who loads a scene says nothing: the library tells when a line is dead
    }
}

EnetServer::EnetServer(RoomService& service) : parts(new Parts{service}) { enet::Start(); }

EnetServer::~EnetServer()
{
    if (!parts->host) return;
    for (const auto& [id, line] : parts->lines) enet_peer_disconnect_now(line.peer, 0);
    enet_host_flush(parts->host);
    enet_host_destroy(parts->host);
}

bool EnetServer::Open(const std::string& host, uint16_t port, std::string& error, int ofOneAddress)
{
    ENetAddress address{ENET_HOST_ANY, port};
    if (host != "*" && enet_address_set_host(&address, host.c_str()) != 0)
        return error = "There is no address \"" + host + "\".", false;
    parts->host = enet_host_create(&address, places, netChannels, 0, 0);
    if (!parts->host)
        return error = "Port " + std::to_string(port) + " of " + host + " is taken or not allowed.", false;
    parts->host->maximumPacketSize = 2 * netLimits::message; // the service sees what is too long, and says so
    parts->host->maximumWaitingData = netLimits::waitingIn;
    parts->host->duplicatePeers = size_t(ofOneAddress);
    parts->host->intercept = &Parts::Receive;
    parts->ofOneAddress = ofOneAddress;
    return true;
}

uint16_t EnetServer::Port() const
{
    ENetAddress address{};
    if (parts->host) enet_socket_get_address(parts->host->socket, &address);
    return address.port;
}

void EnetServer::Serve(int milliseconds)
{
    ENetEvent event;
    Parts::serving = parts.get();
    int wait = milliseconds;
    for (int most = 10000; most > 0; --most) { // answers leave in between, however much comes in
        const int got = enet_host_service(parts->host, &event, enet_uint32(std::exchange(wait, 0)));
        if (got == 0) break;
        if (got < 0) continue; // one client can't be reached; what is for the others still waits
        parts->Take(event, enet::Now());
        parts->Queue();
    }
    parts->Watch(enet::Now());
    parts->service.Step(enet::Now());
    parts->Queue();
    enet_host_flush(parts->host);
}
