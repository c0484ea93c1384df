#pragma once
#include "vehicle/customization/CustomizationWidget.h"

class VOKA_UI_DeleteCustomization : public CustomizationWidget {
public:
    void OnClick();

    FIELDS(CustomizationWidget)
};
