#include "featurelab_demo/demo/VOKA_UI_OverrideVehicleExample.h"
#include "engine/ui/Optional.h"
#include "engine/ui/Slider.h"
#include "vehicle/core/VOKA_CarController.h"
#include "vehicle/core/VOKA_Input.h"

static float ValueOf(Ref<Slider> slider) { return slider ? slider->Value() : 0; }
static Ref<VOKA_Input> InputsOf(Ref<VOKA_CarController> vehicle) { return vehicle ? vehicle->Inputs() : nullptr; }

void VOKA_UI_OverrideVehicleExample::Frame()
{
    newInputs->throttleInput = ValueOf(throttle);
    newInputs->brakeInput = ValueOf(brake);
    newInputs->steerInput = ValueOf(steering);
    newInputs->handbrakeInput = ValueOf(handbrake);
    newInputs->nosInput = ValueOf(nos);
    if (takePlayerVehicle) targetVehicle = PlayerVehicle();

    const Ref<VOKA_Input> inputs = InputsOf(targetVehicle);
    if (!inputs) return Write(statusText, "Status: Disabled");
    if (overrideNow) inputs->OverrideInputs(newInputs);
    Write(statusText, inputs->overridePlayerInputs ? "Status: Enabled" : "Status: False");
}

void VOKA_UI_OverrideVehicleExample::EnableOverride()
{
    overrideNow = true;
    if (const Ref<VOKA_Input> inputs = InputsOf(targetVehicle)) inputs->OverrideInputs(newInputs);
}

void VOKA_UI_OverrideVehicleExample::DisableOverride()
{
    overrideNow = false;
    if (const Ref<VOKA_Input> inputs = InputsOf(targetVehicle)) inputs->DisableOverrideInputs();
}
