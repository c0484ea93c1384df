#include "engine/net/EnetServer.h"
#include "engine/net/Enet.h"

struct EnetServer::Parts {
    RoomService& service;
    ENetHost* host = nullptr;
    std::map<RoomService::ClientId, ENetPeer*> peers;

    static RoomService::ClientId IdOf(const ENetPeer* peer)
    {
        return RoomService::ClientId(reinterpret_cast<uintptr_t>(peer->data));
    }
    void Take(ENetEvent& event, double now)
    {
        if (event.type == ENET_EVENT_TYPE_CONNECT) {
            char address[64] = "unknown";
            enet_address_get_host_ip(&event.peer->address, address, sizeof address);
            const auto id =
                service.Connected(std::string(address) + ":" + std::to_string(event.peer->address.port), now);
            event.peer->data = reinterpret_cast<void*>(uintptr_t{id});
            enet::SetTimeout(event.peer);
            peers[id] = event.peer;
        } else if (event.type == ENET_EVENT_TYPE_RECEIVE) {
            if (const auto id = IdOf(event.peer))
                service.Receive(id, {event.packet->data, event.packet->dataLength}, now);
            enet_packet_destroy(event.packet);
        } else if (event.type == ENET_EVENT_TYPE_DISCONNECT) {
            if (const auto id = IdOf(event.peer)) service.Lost(id), peers.erase(id);
            event.peer->data = nullptr;
        }
    }
    void SendAll()
    {
        ENetPacket* shared = nullptr; // one copy of a message for all who get it
        const Bytes* sharedBytes = nullptr;
        const auto packets = service.TakePackets();
        for (const RoomService::Packet& packet : packets) {
            const auto found = peers.find(packet.client);
            if (found == peers.end()) continue;
            if (sharedBytes != packet.bytes.get()) {
                if (shared && shared->referenceCount == 0) enet_packet_destroy(shared);
                sharedBytes = packet.bytes.get();
                shared = enet::NewPacket(sharedBytes->data(), sharedBytes->size(), packet.channel);
            }
            enet_peer_send(found->second, enet_uint8(packet.channel), shared);
            if (!packet.last) continue;
            found->second->data = nullptr;
            enet_peer_disconnect_later(found->second, 0);
            peers.erase(found);
        }
        if (shared && shared->referenceCount == 0) enet_packet_destroy(shared);
        enet_host_flush(host);
    }
};

EnetServer::EnetServer(RoomService& service) : parts(new Parts{service}) { enet::Start(); }

EnetServer::~EnetServer()
{
    if (!parts->host) return;
    for (const auto& [id, peer] : parts->peers) enet_peer_disconnect_now(peer, 0);
    enet_host_flush(parts->host);
    enet_host_destroy(parts->host);
}

bool EnetServer::Open(const std::string& host, uint16_t port, std::string& error)
{
    ENetAddress address{ENET_HOST_ANY, port};
    if (host != "*" && enet_address_set_host(&address, host.c_str()) != 0)
        return error = "There is no address \"" + host + "\".", false;
    parts->host = enet_host_create(&address, 1024, netChannels, 0, 0);
    if (!parts->host)
        return error = "Port " + std::to_string(port) + " of " + host + " is taken or not allowed.", false;
    parts->host->maximumPacketSize = 2 * netLimits::message; // the service sees what is too long, and says so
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
    const double now = enet::Now();
    int most = 10000; // answers leave in between, however much comes in
    for (int wait = milliseconds; most-- > 0 && enet_host_service(parts->host, &event, enet_uint32(wait)) > 0; wait = 0)
        parts->Take(event, enet::Now());
    // A client that loads a scene says nothing, but its line is alive: the library tells when it is not.
    for (const auto& [id, peer] : parts->peers) parts->service.Heard(id, now);
    parts->service.Step(enet::Now());
    parts->SendAll();
}
