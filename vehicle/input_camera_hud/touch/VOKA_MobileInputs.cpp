#include "vehicle/input_camera_hud/touch/VOKA_MobileInputs.h"
#include "engine/core/Clock.h"
#include "engine/core/Log.h"
#include "engine/input/Devices.h"
#include "engine/math/Numbers.h"
#include "vehicle/core/VOKA_CarController.h"
#include "vehicle/core/VOKA_Nos.h"
#include "vehicle/core/VOKA_OtherAddons.h"
#include "vehicle/core/VOKA_SceneManager.h"
#include "vehicle/input_camera_hud/camera/VOKA_PhotoMode.h"
#include "vehicle/input_camera_hud/touch/VOKA_UIController.h"
#include "vehicle/input_camera_hud/touch/VOKA_UI_Joystick.h"
#include "vehicle/input_camera_hud/touch/VOKA_UI_MobileLayoutManager.h"
#include "vehicle/input_camera_hud/touch/VOKA_UI_SteeringWheelController.h"
#include "vehicle/replay/VOKA_ReplayDirector.h"

using Controller = VOKA_Settings::MobileController;

Ref<VOKA_MobileInputs> VOKA_MobileInputs::Instance()
{
    static Ref<VOKA_MobileInputs> instance;
    return instance ? instance : instance = Any<VOKA_MobileInputs>();
}

void VOKA_MobileInputs::Frame()
{
    if (!mobileCanvas) return WarnOfMissingCanvas();
    const Ref<VOKA_Settings> settings = VOKASettings();
    if (!settings || !settings->mobileControllerEnabled) return Show(mobileCanvas, false);
    if (VOKA_PhotoMode::IsActive && Clock::timeScale > 0) // in a room nobody's time stands still
        throttleInput = brakeInput = steerInput = ebrakeInput = nosInput = 0;
    if (VOKA_PhotoMode::IsActive || VOKA_ReplayDirector::IsActive) return;
    if (!VOKA_UI_MobileLayoutManager::IsAnyEditing && VOKASceneManager()->disableUIWhenNoPlayerVehicle && !CanDrive())
        return Show(mobileCanvas, false);
    Show(mobileCanvas, true);
    ShowNitrous();
    ShowSteering();
    ReadControls();
}

void VOKA_MobileInputs::WarnOfMissingCanvas()
{
    if (_missingCanvasWarned || !VOKASettings() || !VOKASettings()->mobileControllerEnabled) return;
    _missingCanvasWarned = true;
    LogWarning("VOKA: Mobile controller is enabled but no mobile canvas is assigned on '" + node->name +
                   "'. Add the VOKA UI Canvas to the scene (Tools > Halvane Games > VOKA > Add to Scene > UI Canvas) "
                   "so the touch controls appear.",
               this);
}

bool VOKA_MobileInputs::CanDrive()
{
    const Ref<VOKA_CarController> vehicle = PlayerVehicle();
    return vehicle && vehicle->canControl && vehicle->IsActiveAndEnabled();
}

void VOKA_MobileInputs::ShowNitrous()
{
    const Ref<VOKA_CarController> vehicle = PlayerVehicle();
    if (!vehicle || !nos) return;
    const Ref<VOKA_OtherAddons> addons = vehicle->OtherAddonsManager();
    Show(nos->node, addons && addons->Nos());
}

void VOKA_MobileInputs::ShowSteering()
{
    const int mode = int(VOKASettings()->mobileController);
    if (mode < int(Controller::TouchScreen) || mode > int(Controller::Joystick)) return;
    const auto show = [&](auto control, Controller kind) {
        if (control) Show(control->node, mode == int(kind));
    };
    show(steeringWheel, Controller::SteeringWheel);
    show(joystick, Controller::Joystick);
    show(left, Controller::TouchScreen);
    show(right, Controller::TouchScreen);
}

void VOKA_MobileInputs::ReadControls()
{
    const auto pressed = [](Ref<VOKA_UIController> control) { return control ? control->input : 0; };
    nosInput = Clamp01(pressed(nos));
    throttleInput = Clamp01(pressed(throttle) + nosInput); // nitrous opens the throttle too
    brakeInput = Clamp01(pressed(brake));
    ebrakeInput = Clamp01(pressed(ebrake));

    float steer = left && right ? right->input - left->input : 0;
    if (steeringWheel) steer += steeringWheel->input;
    if (joystick) steer += joystick->inputHorizontal();
    if (VOKASettings()->mobileController == Controller::Gyro && Accelerometer::Present()) {
        if (!Accelerometer::Enabled()) Accelerometer::Enable(true);
        steer += Accelerometer::X() * VOKASettings()->gyroSensitivity;
    }
    steerInput = Clamp(steer, -1.f, 1.f);
}
