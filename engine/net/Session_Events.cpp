// What this client does in the room. The service checks, orders and passes it on.
#include "engine/core/Log.h"
#include "engine/net/Session.h"

static ByteWriter RoomEvent(Message kind, uint32_t sceneCount)
{
    ByteWriter out = Start(kind);
    out.Write(sceneCount);
    return out;
}

void Session::SendSpawn(int first, const std::vector<Ownership>& modes, bool roomOwned, std::string_view name, Vec3 p,
                        Quat r)
{
    ByteWriter out = RoomEvent(Message::Spawn, sceneCount);
    out.Write(ServerTime());
    out.Write(int32_t{first});
    out.Write(uint16_t(modes.size()));
    out.Write(uint8_t{roomOwned});
    for (Ownership mode : modes) out.Write(uint8_t(mode));
    PutText(out, name);
    out.Raw(&p, sizeof p);
    out.Raw(&r, sizeof r);
    Send(std::move(out), NetChannel::Ordered, false);
}

void Session::SendDespawn(int first)
{
    ByteWriter out = RoomEvent(Message::Despawn, sceneCount);
    out.Write(int32_t{first});
    Send(std::move(out), NetChannel::Ordered, false);
}

void Session::SendCall(int view, std::string_view name, CallTarget target, int actor, const Bytes& arguments)
{
    ByteWriter out = RoomEvent(Message::Call, sceneCount);
    out.Write(ServerTime());
    out.Write(int32_t{view});
    PutText(out, name);
    out.Write(uint8_t(target));
    out.Write(int32_t{actor});
    out.Raw(arguments.data(), arguments.size());
    if (out.bytes.size() > netLimits::message)
        return LogWarning("Network: the call " + std::string(name) + " is too large.");
    Send(std::move(out), NetChannel::Ordered, false);
}

void Session::SendOwner(int view, int actor)
{
    ByteWriter out = RoomEvent(Message::Owner, sceneCount);
    out.Write(int32_t{view});
    out.Write(int32_t{actor});
    Send(std::move(out), NetChannel::Ordered, false);
}

void Session::SendScene(const std::string& path)
{
    ByteWriter out = RoomEvent(Message::Scene, ++sceneCount);
    PutText(out, path);
    if (stay) stay->room.scene = path;
    Send(std::move(out));
}

void Session::SendStream(const Bytes& records, bool reliable)
{
    ByteWriter out = Start(Message::Stream);
    out.Write(uint8_t{reliable});
    out.Write(sceneCount);
    out.Write(ServerTime());
    out.Raw(records.data(), records.size());
    Send(std::move(out), reliable ? NetChannel::Ordered : NetChannel::Streams);
}
