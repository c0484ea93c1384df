#pragma once
#include "vehicle/core/VOKA_Component.h"

// Paint, wheels, upgrades and other changes of one vehicle.
class VOKA_Customizer : public VOKA_Component {
public:
    static constexpr int executionOrder = 10;

    FIELDS(VOKA_Component)
};
