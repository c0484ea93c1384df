#pragma once
#include "engine/core/Node.h"

// A car of the traffic: simple physics of its own.
class NIVO_CarController : public Component {
public:
    bool isNight = false; // headlights wanted

    FIELDS(Component, isNight)
};
