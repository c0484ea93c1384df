#pragma once
#include "vehicle/input_camera_hud/hud/VOKA_UIComponent.h"

// Drop-down: how a phone steers: touch, gyro, wheel, joystick.
class VOKA_UI_SetMobileController : public VOKA_UIComponent {
public:
    void SetMobileController(int index);
    void Enabled() override;

    FIELDS(VOKA_UIComponent)
};
