#include "tests/online/harness/Channel.h"

#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

namespace online {

Channel::~Channel() { close(socket); }

bool Channel::Send(const ByteWriter& message)
{
    ByteWriter out;
    out.Write(uint32_t(message.bytes.size()));
    out.Raw(message.bytes.data(), message.bytes.size());
    return send(socket, out.bytes.data(), out.bytes.size(), MSG_NOSIGNAL) == ssize_t(out.bytes.size());
}

std::optional<std::vector<uint8_t>> Channel::Receive(int seconds)
{
    pollfd waiting{socket, POLLIN, 0};
    if (poll(&waiting, 1, seconds < 0 ? -1 : seconds * 1000) != 1) return {};
    uint32_t size = 0;
    if (recv(socket, &size, sizeof size, MSG_WAITALL) != sizeof size) return {};
    std::vector<uint8_t> bytes(size);
    if (size && recv(socket, bytes.data(), size, MSG_WAITALL) != ssize_t(size)) return {};
    return bytes;
}

static intptr_t Anchor() { return reinterpret_cast<intptr_t>(&RunChild); }
int64_t PlaceOf(AnyFunction function) { return reinterpret_cast<intptr_t>(function) - Anchor(); }
AnyFunction FunctionAt(int64_t place) { return reinterpret_cast<AnyFunction>(Anchor() + place); }

} // namespace online
