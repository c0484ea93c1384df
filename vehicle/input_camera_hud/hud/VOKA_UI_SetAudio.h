#pragma once
#include "vehicle/input_camera_hud/hud/VOKA_UIComponent.h"

class Dropdown;

// Drop-down: sound on, sound off.
class VOKA_UI_SetAudio : public VOKA_UIComponent {
public:
    Ref<Dropdown> dropdown;

    void SetAudio(Ref<Dropdown> changed);
    void Enabled() override;

    FIELDS(VOKA_UIComponent, dropdown)
};
