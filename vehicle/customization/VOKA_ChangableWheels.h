#pragma once
#include "engine/core/Assets.h"
#include <vector>

// The wheels that customization offers.
class VOKA_ChangableWheels : public Asset {
public:
    struct ChangableWheels {
        Ref<Node> wheel; // as it stands on the left side of a car; its root is switched on

        FIELDS(void, wheel)
    };

    std::vector<ChangableWheels> wheels;

    static Ref<VOKA_ChangableWheels> Instance() { return LoadAsset<VOKA_ChangableWheels>("VOKA_ChangableWheels"); }

    FIELDS(Asset, wheels)
};
