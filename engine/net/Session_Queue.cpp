// The way of messages between the line and the queue, and what becomes of the room when the line ends.
#include "engine/core/Log.h"
#include "engine/net/Session.h"

#include <algorithm>
#include <utility>

void Session::Send(ByteWriter&& message, NetChannel channel, bool atOnce)
{
    if (offline) return;
    outbox.emplace_back(channel, std::move(message.bytes));
    if (atOnce) Flush();
}

void Session::Flush()
{
    nextFlush = Now() + 1. / sendRate;
    for (auto& [channel, bytes] : outbox)
        out.Push({Transport::Event::Received, channel, std::move(bytes)}, linkSim.lagOut, linkSim.lossOut, Now());
    outbox.clear();
    SendWaiting();
}

void Session::SendWaiting()
{
    Transport::Event packet;
    while (out.Pop(packet, Now())) {
        bytesOut += int64_t(packet.bytes.size());
        transport->Send(packet.channel, std::move(packet.bytes));
    }
}

bool Session::StreamDue()
{
    const double now = Now();
    if (now < nextStream) return false;
    nextStream = std::max(nextStream + 1. / streamRate, now); // keeps the rate over frames of uneven length
    return true;
}

void Session::SendPings()
{
    const double now = Now();
    if (!Connected() || offline || now < nextPing) return;
    nextPing = now + (++pingsSent < 5 ? 0.1 : 1);
    ByteWriter ping = Start(Message::Ping);
    ping.Write(now);
    Send(std::move(ping), NetChannel::Clock);
}

// ---- receiving ----

void Session::Receive()
{
    Transport::Event event;
    const double now = Now();
    while (transport->Next(event)) in.Push(std::move(event), linkSim.lagIn, linkSim.lossIn, now);
    while (in.Pop(event, now)) Take(event);
}

void Session::Take(Transport::Event& event)
{
    if (ending || state <= NetState::Disconnected || state == NetState::Disconnecting) return;
    if (event.kind == Transport::Event::Opened) return Greet();
    const bool paused = !queueRunning || held;
    Cause cause = event.cause;
    if (event.kind == Transport::Event::Received) {
        bytesIn += int64_t(event.bytes.size());
        if (event.bytes.empty()) return;
        const auto kind = Message(event.bytes[0]);
        if (kind == Message::Pong && event.bytes.size() == 25) {
            ByteReader pong(std::span(event.bytes).subspan(1));
            const auto sent = pong.Read<double>(), service = pong.Read<double>();
            if (std::isfinite(sent) && std::isfinite(service)) clock.Sample(sent, service, Now());
            playersOnline = pong.Read<int32_t>();
            roomCount = pong.Read<int32_t>();
            return;
        }
        if (kind != Message::Bye) {
            if (!paused || event.channel == NetChannel::Ordered) queue.push_back({std::move(event.bytes), {}, false});
            return;
        }
        cause = event.bytes.size() > 1 ? Cause(event.bytes[1]) : Cause::ServerClosed;
        transport->Close();
    }
    // What waits behind a pause belongs to a room that is over.
    ending = true;
    if (paused) std::erase_if(queue, [](const Item& item) { return !item.event; });
    Later({.kind = NetEvent::ServerDisconnected, .cause = cause}, true);
}

void Session::Dispatch()
{
    constexpr int mostSpawns = 20; // in one frame: joining a full room must not stop the picture
    ++dispatches;
    if (suspendedUntil > 0 && Now() >= suspendedUntil) {
        EndRoom();
        joinNotBefore = dispatches + 5; // the switch to single play needs some frames
    }
    if (!probes.empty()) MeasureRegions();
    Receive();
    int spawns = 0;
    for (size_t left = queue.size(); left > 0; --left) {
        auto next = queue.begin();
        if (!queueRunning || held) // a handler may have paused it
            next = std::find_if(next, queue.end(), [](const Item& item) { return item.passesPause; });
        if (next == queue.end()) break;
        if (!next->event) {
            const auto kind = Message(next->message[0]);
            if (kind == Message::Joined && dispatches < joinNotBefore) break;
            if (kind == Message::Spawn && ++spawns > mostSpawns) break;
        }
        Item item = std::move(*next);
        queue.erase(next);
        Run(item);
    }
    SendPings();
    clock.Slew(Now());
    if (Now() >= nextFlush) Flush();
    else SendWaiting();
}

void Session::Run(Item& item)
{
    if (item.event) {
        if (item.event->kind == NetEvent::ServerDisconnected) Ended(item.event->cause);
        else if (item.event->kind == NetEvent::RoomLeft) {
            EndRoom();
            if (state == NetState::LeavingRoom) state = before;
        } else Deliver(*item.event);
        return;
    }
    try {
        ByteReader message(item.message);
        const auto kind = Message(message.Read<uint8_t>());
        Handle(kind, message);
    } catch (const std::exception& fault) { // other players may cause many
        if (Now() < nextComplaint) return;
        nextComplaint = Now() + 1;
        LogWarning(std::string("Network: a message was dropped: ") + fault.what());
    }
}

void Session::Ended(Cause cause)
{
    const bool hadRoom = room.has_value();
    const NetEvent ended{.kind = NetEvent::ServerDisconnected, .cause = cause, .text = std::string(NameOf(cause))};
    outbox.clear();
    if (cause == Cause::ClientRequest) {
        if (hadRoom) EndRoom();
        state = NetState::Disconnected;
        return Deliver(ended);
    }
    state = NetState::Disconnected;
    const bool timeout = cause == Cause::ServerTimeout || cause == Cause::ClientTimeout;
    if (hadRoom && timeout) suspendedUntil = Now() + 10; // the game may come back and needs its car until then
    Deliver(ended);
    if (hadRoom && !timeout) EndRoom();
}

// Everybody hears of it while the room's objects still stand.
void Session::EndRoom()
{
    if (!room || std::exchange(endingRoom, true)) return;
    suspendedUntil = 0;
    local.number = -1;
    local.master = false;
    local.props.clear();
    Deliver({.kind = NetEvent::RoomLeft});
    RoomEnded();
    room.reset();
    known.clear();
    endingRoom = false;
}

bool Session::DropSuspendedRoom()
{
    if (suspendedUntil <= 0) return false;
    suspendedUntil = 0;
    local.number = -1;
    local.master = false;
    local.props.clear();
    room.reset();
    known.clear();
    return true;
}
