#pragma once
// Buttons that change one thing on the player's vehicle. Without a vehicle, a customizer or the manager in question
// they do nothing.
#include "engine/math/Vec.h"
#include "vehicle/customization/CustomizationWidget.h"

class Material;

class VOKA_UI_Color : public CustomizationWidget {
public:
    enum class PickedColor { Orange, Red, Green, Blue, Black, White, Cyan, Magenta, Pink };
    PickedColor _pickedColor = PickedColor::Orange;

    static Colour ColourOf(PickedColor picked);
    void OnClick();

    FIELDS(CustomizationWidget, _pickedColor)
};

class VOKA_UI_Wheel : public CustomizationWidget {
public:
    int wheelIndex = 0; // -1: the car's own

    void OnClick();

    FIELDS(CustomizationWidget, wheelIndex)
};

class VOKA_UI_Spoiler : public CustomizationWidget {
public:
    int index = 0; // -1: none

    void OnClick();

    FIELDS(CustomizationWidget, index)
};

class VOKA_UI_Siren : public CustomizationWidget {
public:
    int index = 0; // -1: none

    void Upgrade();

    FIELDS(CustomizationWidget, index)
};

class VOKA_UI_Neon : public CustomizationWidget {
public:
    Ref<Material> material;

    void Upgrade();

    FIELDS(CustomizationWidget, material)
};

class VOKA_UI_Decal : public CustomizationWidget {
public:
    int location = 0; // 0 front, 1 back, 2 left, 3 right
    Ref<Material> material;

    void Upgrade();
    void SetLocation(int place) { location = place; }

    FIELDS(CustomizationWidget, location, material)
};

// Turns all decal buttons of the scene to one place.
class VOKA_UI_DecalSetLocation : public CustomizationWidget {
public:
    int location = 0;

    void Upgrade();
    void SetLocation(int place) { location = place; }

    FIELDS(CustomizationWidget, location)
};

class VOKA_UI_DeleteCustomization : public CustomizationWidget {
public:
    void OnClick();

    FIELDS(CustomizationWidget)
};
