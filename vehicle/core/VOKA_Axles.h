#pragma once
#include "vehicle/core/VOKA_Component.h"
#include <vector>

class VOKA_Axle;

// The vehicle's list of axles.
class VOKA_Axles : public VOKA_Component {
public:
    static constexpr int executionOrder = -5;

    std::vector<Ref<VOKA_Axle>> _axles;

    std::vector<Ref<VOKA_Axle>>& Axles(); // while it is empty, looked up below this node at each read
    void SetAxles(std::vector<Ref<VOKA_Axle>> axles) { _axles = std::move(axles); }

    void SetDefaults() override; // a front and a rear axle when there are none

    FIELDS(VOKA_Component, _axles)
};
