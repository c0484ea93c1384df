#pragma once
#include "engine/core/Assets.h"

class VOKA_CarController;

// The cars of the prototype scene.
class VOKA_PrototypeContent : public Asset {
public:
    int instanceId = 0;
    std::vector<Ref<VOKA_CarController>> vehicles; // templates

    static Ref<VOKA_PrototypeContent> Instance() { return LoadAsset<VOKA_PrototypeContent>("VOKA_PrototypeContent"); }

    FIELDS(Asset, instanceId, vehicles)
};
