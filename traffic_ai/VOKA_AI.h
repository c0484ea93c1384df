#pragma once
#include "vehicle/core/VOKA_Component.h"

// Drives a simulated vehicle.
class VOKA_AI : public VOKA_Component {
public:
    static constexpr int executionOrder = -11;

    FIELDS(VOKA_Component)
};
