#pragma once
#include "vehicle/customization/CustomizationWidget.h"

// Turns all decal buttons of the scene to one place.
class VOKA_UI_DecalSetLocation : public CustomizationWidget {
public:
    int location = 0;

    void Upgrade();
    void SetLocation(int place) { location = place; }

    FIELDS(CustomizationWidget, location)
};
