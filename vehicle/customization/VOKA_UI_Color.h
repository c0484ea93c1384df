#pragma once
#include "engine/math/Vec.h"
#include "vehicle/customization/CustomizationWidget.h"

class VOKA_UI_Color : public CustomizationWidget {
public:
    enum class PickedColor { Orange, Red, Green, Blue, Black, White, Cyan, Magenta, Pink };
    PickedColor _pickedColor = PickedColor::Orange;

    static Colour ColourOf(PickedColor picked);
    void OnClick();

    FIELDS(CustomizationWidget, _pickedColor)
};
