#pragma once
#include "engine/core/Assets.h"

class VOKA_CarController;

// The networked twins of VOKA_DemoVehicles, each at the same index.
class VOKA_DemoVehicles_Realtime : public Asset {
public:
    std::vector<Ref<VOKA_CarController>> vehicles; // templates

    static Ref<VOKA_DemoVehicles_Realtime> Instance()
    {
        return LoadAsset<VOKA_DemoVehicles_Realtime>("VOKA_DemoVehicles_Realtime");
    }

    FIELDS(Asset, vehicles)
};
