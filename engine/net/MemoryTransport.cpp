#include "engine/net/MemoryTransport.h"

void MemoryNet::Step(double seconds)
{
    now += seconds;
    service.Step(now);
    for (RoomService::Packet& packet : service.TakePackets()) {
        const auto found = lines.find(packet.client);
        if (found == lines.end()) continue;
        MemoryTransport& line = *found->second;
        if (!line.deafClient) {
            line.heard = now;
            line.events.push_back({Transport::Event::Received, packet.channel, *packet.bytes});
            if (packet.last) line.events.push_back({Transport::Event::Closed});
        }
        if (packet.last) lines.erase(found);
    }
}

void MemoryTransport::Open(const NetAddress&, Bytes greeting)
{
    Close();
    if (!net.answers) return events.push_back({Event::Closed, {}, {}, Cause::NoConnection});
    id = net.service.Connected("memory", net.now);
    net.lines[id] = this;
    heard = net.now;
    events.push_back({Event::Opened});
    if (!greeting.empty()) Send(NetChannel::Ordered, std::move(greeting));
}

void MemoryTransport::Send(NetChannel, Bytes bytes)
{
    if (id && !deafService) net.service.Receive(id, bytes, net.now);
}

void MemoryTransport::Leave()
{
    if (!id) return;
    net.lines.erase(id);
    if (!deafService) net.service.Lost(id);
    id = 0;
}

void MemoryTransport::Close()
{
    Leave();
    events.clear();
}

void MemoryTransport::KeepAlive()
{
    heard = net.now;
    if (id) net.service.Heard(id, net.now);
}

void MemoryTransport::Break(Cause cause)
{
    Leave();
    events.push_back({Event::Closed, {}, {}, cause});
}

bool MemoryTransport::Next(Event& event)
{
    if (events.empty() && id && net.now - heard > netLimits::timeout) {
        net.lines.erase(id); // the service has to notice by itself
        id = 0;
        events.push_back({Event::Closed, {}, {}, Cause::ClientTimeout});
    }
    if (events.empty()) return false;
    event = std::move(events.front());
    events.pop_front();
    if (event.kind == Event::Closed) id = 0;
    return true;
}
