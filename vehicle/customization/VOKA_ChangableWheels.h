#pragma once
#include "engine/core/Assets.h"

// The wheels that customization offers.
class VOKA_ChangableWheels : public Asset {
public:
    static Ref<VOKA_ChangableWheels> Instance() { return LoadAsset<VOKA_ChangableWheels>("VOKA_ChangableWheels"); }

    FIELDS(Asset)
};
