#pragma once
#include "vehicle/core/VOKA_GenericComponent.h"
#include <vector>

class VOKA_CarController;

// Fills the tank of every vehicle that stands in its trigger.
class VOKA_GasStation : public VOKA_GenericComponent {
public:
    float refillSpeed = 1; // litres a second

    void Created() override { served.reserve(8); }
    void TriggerStayed(Ref<Collider> other) override;

    FIELDS(VOKA_GenericComponent, refillSpeed)

private:
    std::vector<Ref<VOKA_CarController>> served; // in this step: each of a vehicle's colliders reports
    double servedAt = -1;                        // s, time of that step
};
