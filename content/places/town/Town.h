#pragma once
#include "content/places/Places.h"
#include "content/places/town/StreetMap.h"
#include "engine/core/Node.h"

class HiddenThings;

// Builds the town as a place alone, with the vehicles' services: country, streets, houses, furniture and sky.
struct TownScenery {
    explicit TownScenery(Daytime, const std::string& replayedCars = "");

    // At a point of the round
    float YawAt(size_t point) const;
    Vec3 KerbLane(size_t point) const; // beside its lane, on a street with two for each way

    const StreetMap map{TownPlan::District()};
    const std::vector<Vec3> round = map.Way(map.plan.round);
    const Vec3 start = round[3]; // the player's
    const float yaw;
    Ref<Node> town;
    Ref<HiddenThings> hidden;
};
