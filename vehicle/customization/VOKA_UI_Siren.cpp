#include "vehicle/customization/VOKA_UI_Siren.h"
#include "vehicle/customization/VOKA_Customizer.h"
#include "vehicle/customization/VOKA_VehicleUpgrade_SirenManager.h"

void VOKA_UI_Siren::Upgrade()
{
    const Ref<VOKA_Customizer> customizer = Customizer();
    if (customizer && customizer->SirenManager()) customizer->SirenManager()->Upgrade(index);
}
