#pragma once
#include "vehicle/input_camera_hud/hud/VOKA_UIComponent.h"

class Dropdown;
class VOKA_CarController;

// Drop-down: automatic, automatic with a selector, manual.
class VOKA_UI_SetGearbox : public VOKA_UIComponent {
public:
    Ref<Dropdown> dropdown; // the one on the same object
    Ref<VOKA_CarController> currentCarController;

    void GetGearbox(int index); // gives the player's vehicle that gearbox

    void Created() override;
    void Enabled() override;

    FIELDS(VOKA_UIComponent)

private:
    void OnVehicleChanged(Ref<VOKA_CarController> vehicle);
    void Show();
};
