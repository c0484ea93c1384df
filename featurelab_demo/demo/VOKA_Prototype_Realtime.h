#pragma once
#include "engine/core/Assets.h"

class VOKA_CarController;

// The networked twins of VOKA_PrototypeContent.
class VOKA_Prototype_Realtime : public Asset {
public:
    std::vector<Ref<VOKA_CarController>> vehicles; // templates

    static Ref<VOKA_Prototype_Realtime> Instance()
    {
        return LoadAsset<VOKA_Prototype_Realtime>("VOKA_Prototype_Realtime");
    }

    FIELDS(Asset, vehicles)
};
