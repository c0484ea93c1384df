#pragma once
#include "vehicle/customization/CustomizationWidget.h"

class VOKA_UI_Siren : public CustomizationWidget {
public:
    int index = 0; // -1: none

    void Upgrade();

    FIELDS(CustomizationWidget, index)
};
