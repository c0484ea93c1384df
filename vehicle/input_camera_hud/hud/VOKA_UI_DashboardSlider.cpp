#include "vehicle/input_camera_hud/hud/VOKA_UI_DashboardSlider.h"
#include "engine/core/Node.h"
#include "engine/math/Numbers.h"
#include "engine/ui/Slider.h"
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
    if (sliderValue == sliderValueOld) return;
    sliderValueOld = sliderValue;
    if (sliderValue >= 0 && sliderValue <= 3)
        VOKA_InputManager::Instance()->AutomaticGear(VOKA_Gearbox::SemiAutomaticDNRPGear(sliderValue));
}
