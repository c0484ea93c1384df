#pragma once
// A room server behind a UDP port.
#include "engine/net/RoomService.h"

class EnetServer {
public:
    explicit EnetServer(RoomService& service);
    ~EnetServer(); // tells all clients
    // `host` is the address to listen on, "*" for all. False, with `error`, when the port can't be had; port 0: any.
    bool Open(const std::string& host, uint16_t port, std::string& error);
    static constexpr int places = 1024;
    uint16_t Port() const;
    void Serve(int milliseconds); // waits no longer than that for messages, then sends the answers

private:
    struct Parts;
    std::unique_ptr<Parts> parts;
};
