#pragma once
#include "traffic_ai/NIVO_CarController.h"

// Fills the streets around the player.
class NIVO_TrafficSpawner : public Component {
public:
    int maximumActiveVehicles = 6;

    static inline Event<Ref<NIVO_TrafficSpawner>> OnSpawnerSpawned;

    FIELDS(Component, maximumActiveVehicles)
};
