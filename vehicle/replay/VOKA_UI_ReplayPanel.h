#pragma once
#include "vehicle/input_camera_hud/VOKA_UIComponent.h"

// The player's controls of a replay.
class VOKA_UI_ReplayPanel : public VOKA_UIComponent {
public:
    bool shown = false; // on the screen

    FIELDS(VOKA_UIComponent)
};
