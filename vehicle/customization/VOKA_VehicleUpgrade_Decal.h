#pragma once
#include "vehicle/core/VOKA_Component.h"

class Decal;
class Material;

// One place on the car that can carry a picture.
class VOKA_VehicleUpgrade_Decal : public VOKA_Component {
public:
    Ref<Decal> decalRenderer;

    void SetDecal(Ref<Material> material);

    void Validate() override; // a usable projector, with the settings' material when it has none

    FIELDS(VOKA_Component, decalRenderer)
};
