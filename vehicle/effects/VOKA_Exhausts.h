#pragma once
#include "vehicle/core/VOKA_Component.h"

// Holds the vehicle's exhausts.
class VOKA_Exhausts : public VOKA_Component {
public:
    static constexpr int executionOrder = -5;

    FIELDS(VOKA_Component)
};
