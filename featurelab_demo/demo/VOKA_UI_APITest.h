#pragma once
#include "vehicle/input_camera_hud/hud/VOKA_UIComponent.h"

// Shows how a script spawns a vehicle and hands it to the player, one call of the facade for each control.
class VOKA_UI_APITest : public VOKA_UIComponent {
public:
    Ref<VOKA_CarController> spawnableVehicle; // a template

    // State
    Ref<VOKA_CarController> spawnedVehicle; // the last one

    void SpawnVOK(); // where the main camera is
    void Register(bool on);
    void SetCanControl(bool on);
    void SetEngine(bool on);

    FIELDS(VOKA_UIComponent, spawnableVehicle)
};
