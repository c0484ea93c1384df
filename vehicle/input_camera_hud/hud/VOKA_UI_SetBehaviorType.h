#pragma once
#include "vehicle/input_camera_hud/hud/VOKA_UIComponent.h"

// Drop-down: the behaviour presets, in their order.
class VOKA_UI_SetBehaviorType : public VOKA_UIComponent {
public:
    void SetBehaviorType(int index);
    void Enabled() override;

    FIELDS(VOKA_UIComponent)
};
