#pragma once
// What one game shows of the cars that the room shares. The functions run inside it.
#include "engine/core/Fields.h"

struct Sight {
    int view = 0;
    std::string model;
    Vec3 place, forward;
    Colour paint;
    float health = 0;
    bool siren = false;
    FIELDS(void, view, model, place, forward, paint, health, siren)
};
using Sights = std::vector<Sight>;

Sights SeeTraffic(); // the cars on the road
Sights SeePolice();
const Sight* Find(const Sights&, int view);
