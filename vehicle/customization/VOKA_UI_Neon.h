#pragma once
#include "vehicle/customization/CustomizationWidget.h"

class Material;

class VOKA_UI_Neon : public CustomizationWidget {
public:
    Ref<Material> material;

    void Upgrade();

    FIELDS(CustomizationWidget, material)
};
