#pragma once
#include "traffic_ai/NIVO_TrafficSpawner.h"

// Knows the traffic of the scene.
class NIVO_SceneManager : public Component {
public:
    std::vector<Ref<NIVO_CarController>> allVehicles; // switched on
    Ref<NIVO_TrafficSpawner> spawner;

    FIELDS(Component)
};
