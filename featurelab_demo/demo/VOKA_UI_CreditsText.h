#pragma once
#include "vehicle/input_camera_hud/hud/VOKA_UIComponent.h"

class TextGraphic;

// Names the product and those who made it.
class VOKA_UI_CreditsText : public VOKA_UIComponent {
public:
    Ref<TextGraphic> text; // none: that of its node

    void Enabled() override;

    FIELDS(VOKA_UIComponent, text)
};
