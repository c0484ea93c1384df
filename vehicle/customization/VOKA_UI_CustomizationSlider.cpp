#include "vehicle/customization/VOKA_UI_CustomizationSlider.h"
#include "engine/core/Node.h"
#include "engine/core/NumberText.h"
#include "engine/ui/Slider.h"
#include "engine/ui/TextGraphic.h"
#include "vehicle/customization/VOKA_Customizer.h"
#include "vehicle/customization/VOKA_VehicleUpgrade_CustomizationManager.h"

namespace {

using Record = VOKA_CustomizationData;
using Manager = VOKA_VehicleUpgrade_CustomizationManager;

struct Tuned { // in the order of CustomizationClass
    float Record::*value;
    void (Manager::*set)(float);
};
constexpr Tuned tuned[] = {
    {&Record::cambersFront, &Manager::SetFrontCambers},
    {&Record::cambersRear, &Manager::SetRearCambers},
    {&Record::suspensionSpringForceFront, &Manager::SetFrontSuspensionsSpringForce},
    {&Record::suspensionSpringForceRear, &Manager::SetRearSuspensionsSpringForce},
    {&Record::suspensionDistanceFront, &Manager::SetFrontSuspensionsDistances},
    {&Record::suspensionDistanceRear, &Manager::SetRearSuspensionsDistances},
    {&Record::suspensionDamperFront, &Manager::SetFrontSuspensionsSpringDamper},
    {&Record::suspensionDamperRear, &Manager::SetRearSuspensionsSpringDamper},
    {&Record::suspensionTargetFront, &Manager::SetFrontSuspensionsTargetPos},
    {&Record::suspensionTargetRear, &Manager::SetRearSuspensionsTargetPos},
};

} // namespace

void VOKA_UI_CustomizationSlider::Created() { slider = node->Get<Slider>(); }

void VOKA_UI_CustomizationSlider::Enabled()
{
    const Ref<VOKA_Customizer> customizer = Customizer();
    if (!customizer || !customizer->GetLoadout().customizationData || !slider) return;
    slider->SetSilently((*customizer->GetLoadout().customizationData).*tuned[size_t(customizationClass)].value);
    ShowValue();
}

void VOKA_UI_CustomizationSlider::OnSlider()
{
    const Ref<VOKA_Customizer> customizer = Customizer();
    const Ref<Manager> manager = customizer ? customizer->CustomizationManager() : nullptr;
    if (!manager || !slider) return;
    ((*manager).*tuned[size_t(customizationClass)].set)(slider->Value());
    ShowValue();
}

void VOKA_UI_CustomizationSlider::ShowValue()
{
    if (sliderValue) sliderValue->SetText(Fixed(slider->Value(), 0));
}
