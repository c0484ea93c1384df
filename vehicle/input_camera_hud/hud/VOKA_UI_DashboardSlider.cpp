#include "vehicle/input_camera_hud/hud/VOKA_UI_DashboardSlider.h"
#include "engine/core/Node.h"
#include "engine/math/Numbers.h"
#include "engine/ui/Slider.h"
#include "vehicle/core/VOKA_CarController.h"
#include "vehicle/core/VOKA_SceneManager.h"
#include "vehicle/input_camera_hud/input/VOKA_InputManager.h"

void VOKA_UI_DashboardSlider::Created()
{
    if (!slider) slider = node->Get<Slider>();
    if (slider) sliderValue = sliderValueOld = TruncToInt(slider->Value());
}

void VOKA_UI_DashboardSlider::Frame()
{
    if (!slider) return;
    sliderValue = TruncToInt(slider->Value());
    if (sliderValue == sliderValueOld) return Follow();
    sliderValueOld = sliderValue;
    if (sliderValue >= 0 && sliderValue <= 3)
        VOKA_InputManager::Instance()->AutomaticGear(VOKA_Gearbox::SemiAutomaticDNRPGear(sliderValue));
}

void VOKA_UI_DashboardSlider::Follow()
{
    const Ref<VOKA_CarController> vehicle = VOKASceneManager()->activePlayerVehicle;
    const Ref<VOKA_Gearbox> gearbox = vehicle ? vehicle->Gearbox() : nullptr;
    if (!gearbox || gearbox->transmissionType != VOKA_Gearbox::TransmissionType::Automatic_DNRP) return;
    const int lever = int(gearbox->automaticGearSelector);
    if (lever == sliderValue) return;
    slider->SetSilently(float(lever));
    sliderValue = sliderValueOld = lever;
}
