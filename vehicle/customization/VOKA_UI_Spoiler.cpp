#include "vehicle/customization/VOKA_UI_Spoiler.h"
#include "vehicle/customization/VOKA_Customizer.h"
#include "vehicle/customization/VOKA_VehicleUpgrade_SpoilerManager.h"

void VOKA_UI_Spoiler::OnClick()
{
    const Ref<VOKA_Customizer> customizer = Customizer();
    if (customizer && customizer->SpoilerManager()) customizer->SpoilerManager()->Upgrade(index);
}
