#pragma once
// A line to a room server of one's own, for a room without others. It keeps the time of the line that it stands in
// for.
#include "engine/net/MemoryTransport.h"

struct OwnService {
    MemoryNet own;
};

class OfflineTransport : private OwnService, public MemoryTransport {
public:
    explicit OfflineTransport(std::unique_ptr<Transport> line) : MemoryTransport(own), online(std::move(line)) {}
    bool Next(Event& event) override
    {
        own.now = Now();
        KeepAlive(); // a long scene load is no time-out here
        own.Step();
        return MemoryTransport::Next(event);
    }
    double Now() const override { return online->Now(); }
    std::unique_ptr<Transport> Online() { return std::move(online); } // back, at this one's end

private:
    std::unique_ptr<Transport> online;
};
