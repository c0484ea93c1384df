#pragma once
#include "engine/core/Assets.h"

// Wheels for the garage's shelf.
class TARV_ChangableWheels : public Asset {
public:
    struct ChangableWheels {
        Ref<Node> wheel; // template

        FIELDS(void, wheel)
    };
    std::vector<ChangableWheels> wheels;

    static Ref<TARV_ChangableWheels> Instance();

    FIELDS(Asset, wheels)
};
