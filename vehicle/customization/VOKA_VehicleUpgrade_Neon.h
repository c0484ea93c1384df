#pragma once
#include "vehicle/core/VOKA_Component.h"

class Decal;
class Material;

// The glow on the road below the car.
class VOKA_VehicleUpgrade_Neon : public VOKA_Component {
public:
    Ref<Decal> neonRenderer;

    void SetNeonMaterial(Ref<Material> material);

    void Validate() override; // a usable projector, with the settings' material when it has none

    FIELDS(VOKA_Component, neonRenderer)
};
