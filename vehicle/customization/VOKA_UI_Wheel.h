#pragma once
#include "vehicle/customization/CustomizationWidget.h"

class VOKA_UI_Wheel : public CustomizationWidget {
public:
    int wheelIndex = 0; // -1: the car's own

    void OnClick();

    FIELDS(CustomizationWidget, wheelIndex)
};
