#include "engine/net/NearestRegion.h"

static constexpr double never = 1e9;

void NearestRegion::Begin(std::vector<Place> places, const Transport& like)
{
    probes.clear();
    start = like.Now();
    for (Place& place : places) {
        Probe& probe = probes.emplace_back(Probe{std::move(place), like.Another()});
        probe.line->Open(probe.place.address, {});
    }
}

// The others get a moment longer than the first.
std::optional<NearestRegion::Place> NearestRegion::Found()
{
    const double waited = probes.front().line->Now() - start;
    bool all = true;
    const Probe* best = nullptr;
    for (Probe& probe : probes) {
        Transport::Event event;
        while (probe.answered < 0 && probe.line->Next(event))
            if (event.kind != Transport::Event::Received)
                probe.answered = event.kind == Transport::Event::Opened ? waited : never;
        if (probe.answered < 0) all = false;
        else if (probe.answered < (best ? best->answered : never)) best = &probe;
    }
    if (!all && waited < (best ? std::min(3., 2 * best->answered + 0.1) : 6.)) return {};
    Place place = best ? best->place : probes.front().place;
    probes.clear();
    return place;
}
