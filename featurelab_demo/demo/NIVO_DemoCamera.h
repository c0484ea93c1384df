#pragma once
#include "engine/core/Component.h"
#include "engine/core/Fields.h"

// Rides behind a traffic car.
class NIVO_DemoCamera : public Component {
public:
    Ref<Node> targetVehicle;
    float distance = 5, height = 1.5f;          // m
    bool autoCalculateDistanceAndHeight = true; // from the target's size
    bool pickRandomVehicleOnStart = false;

    void SetTarget(Ref<Node> target);
    void PickRandom();

    void Started() override { Run(PickWhenThereIsTraffic()); }
    void AfterFrame() override;

    FIELDS(Component, targetVehicle, distance, height, autoCalculateDistanceAndHeight, pickRandomVehicleOnStart)

private:
    Routine PickWhenThereIsTraffic();
};
