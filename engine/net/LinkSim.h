#pragma once
// Makes a good line a bad one, for tests and the debug panel. Reliable messages are delayed, never lost.
#include "engine/net/Transport.h"

#include <deque>

struct LinkSimSettings {
    int lagIn = 0, lagOut = 0;   // ms, 0..500
    int lossIn = 0, lossOut = 0; // %, 0..50
};

class LinkSim { // one direction
public:
    void Push(Transport::Event packet, int lag, int loss, double now)
    {
        double due = now + lag * 0.001;
        const bool reliable = packet.kind != Transport::Event::Received || packet.channel == NetChannel::Ordered;
        while (Chance(loss)) {
            if (!reliable) return;
            due += 0.05 + lag * 0.002; // sent again after an answer failed to come
        }
        if (reliable) due = lastReliable = std::max(due, lastReliable);
        waiting.push_back({due, std::move(packet)});
    }
    bool Pop(Transport::Event& packet, double now)
    {
        for (auto next = waiting.begin(); next != waiting.end(); ++next)
            if (next->due <= now) {
                packet = std::move(next->packet);
                waiting.erase(next);
                return true;
            }
        return false;
    }
    void Clear() { waiting.clear(), lastReliable = 0; }

private:
    struct Waiting {
        double due;
        Transport::Event packet;
    };
    bool Chance(int percent)
    {
        random = random * 1664525 + 1013904223;
        return int((random >> 8) % 100) < percent;
    }
    std::deque<Waiting> waiting;
    double lastReliable = 0;
    uint32_t random = 1;
};
