#pragma once
#include "vehicle/core/VOKA_Component.h"
#include "vehicle/effects/VOKA_Light.h"
#include <algorithm>
#include <vector>

// The vehicle's lamps and their switches.
class VOKA_Lights : public VOKA_Component {
public:
    static constexpr int executionOrder = -5;

    bool lowBeamHeadlights = false, highBeamHeadlights = false;
    bool indicatorsLeft = false, indicatorsRight = false, indicatorsAll = false;
    std::vector<Ref<VOKA_Light>> lights;

    void RegisterLight(Ref<VOKA_Light> light)
    {
        if (std::find(lights.begin(), lights.end(), light) == lights.end()) lights.push_back(light);
    }

    FIELDS(VOKA_Component)
};
