#pragma once
#include "vehicle/input_camera_hud/hud/VOKA_UIComponent.h"
#include <vector>

class VOKA_UI_RebindInput;

// Button: all its rows go back to their defaults.
class VOKA_UI_RebindInputReset : public VOKA_UIComponent {
public:
    std::vector<Ref<VOKA_UI_RebindInput>> rebindInputs;

    void OnClick();

    FIELDS(VOKA_UIComponent, rebindInputs)
};
