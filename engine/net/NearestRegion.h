#pragma once
// Asks several addresses at once and finds the one that answers soonest.
#include "engine/net/Transport.h"

#include <optional>

class NearestRegion {
public:
    struct Place {
        std::string region;
        NetAddress address;
    };
    void Begin(std::vector<Place>, const Transport& like);
    bool Searching() const { return !probes.empty(); }
    std::optional<Place> Found(); // none yet; the first one when nobody answers. Ends the search
    void Stop() { probes.clear(); }

private:
    struct Probe {
        Place place;
        std::unique_ptr<Transport> line;
        double answered = -1; // s after the start
    };
    std::vector<Probe> probes;
    double start = 0;
};
