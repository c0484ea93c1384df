#pragma once
#include "vehicle/input_camera_hud/hud/VOKA_UIComponent.h"
#include "vehicle/input_camera_hud/input/VOKA_Inputs.h"
#include <memory>

class Slider;
class TextGraphic;

// Shows how a script drives a vehicle: by five sliders, in place of the player's keys.
class VOKA_UI_OverrideVehicleExample : public VOKA_UIComponent {
public:
    Ref<VOKA_CarController> targetVehicle;
    bool takePlayerVehicle = true;
    bool overrideNow = false;
    Ref<TextGraphic> statusText;
    Ref<Slider> throttle, brake, steering, handbrake, nos;

    // State
    std::shared_ptr<VOKA_Inputs> newInputs = std::make_shared<VOKA_Inputs>();

    void EnableOverride();
    void DisableOverride();

    void Frame() override;

    FIELDS(VOKA_UIComponent, targetVehicle, takePlayerVehicle, overrideNow, statusText, throttle, brake, steering,
           handbrake, nos)
};
