#pragma once
#include "vehicle/customization/CustomizationWidget.h"

class VOKA_UI_Spoiler : public CustomizationWidget {
public:
    int index = 0; // -1: none

    void OnClick();

    FIELDS(CustomizationWidget, index)
};
