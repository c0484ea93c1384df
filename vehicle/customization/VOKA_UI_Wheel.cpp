#include "vehicle/customization/VOKA_UI_Wheel.h"
#include "vehicle/customization/VOKA_Customizer.h"
#include "vehicle/customization/VOKA_VehicleUpgrade_WheelManager.h"

void VOKA_UI_Wheel::OnClick()
{
    const Ref<VOKA_Customizer> customizer = Customizer();
    if (customizer && customizer->WheelManager()) customizer->WheelManager()->UpdateWheel(wheelIndex);
}
