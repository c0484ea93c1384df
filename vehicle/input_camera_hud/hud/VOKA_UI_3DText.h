#pragma once
#include "vehicle/input_camera_hud/hud/VOKA_UIComponent.h"

// A label in the world that always faces the player.
class VOKA_UI_3DText : public VOKA_UIComponent {
public:
    void Frame() override;

    FIELDS(VOKA_UIComponent)
};
