#pragma once
#include "vehicle/input_camera_hud/hud/VOKA_UIComponent.h"

// A label in the world that always faces the player.
class VOKA_UI_3DText : public VOKA_UIComponent {
public:
    static constexpr int executionOrder = 10; // after the cameras, which may have cut to another view

    void AfterFrame() override;

    FIELDS(VOKA_UIComponent)
};
