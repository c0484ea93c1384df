#pragma once
#include "vehicle/input_camera_hud/hud/VOKA_UIComponent.h"

class Dropdown;

// Drop-down: the quality levels of the graphics.
class VOKA_UI_SetQuality : public VOKA_UIComponent {
public:
    Ref<Dropdown> dropdown;

    void SetQualityLevel(Ref<Dropdown> changed);
    void Enabled() override;

    FIELDS(VOKA_UIComponent, dropdown)
};
