#pragma once
#include "vehicle/customization/CustomizationWidget.h"

class Material;

class VOKA_UI_Decal : public CustomizationWidget {
public:
    int location = 0; // 0 front, 1 back, 2 left, 3 right
    Ref<Material> material;

    void Upgrade();
    void SetLocation(int place) { location = place; }

    FIELDS(CustomizationWidget, location, material)
};
