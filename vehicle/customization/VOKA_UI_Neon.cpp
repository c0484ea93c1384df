#include "vehicle/customization/VOKA_UI_Neon.h"
#include "engine/render/Material.h"
#include "vehicle/customization/VOKA_Customizer.h"
#include "vehicle/customization/VOKA_VehicleUpgrade_NeonManager.h"

void VOKA_UI_Neon::Upgrade()
{
    const Ref<VOKA_Customizer> customizer = Customizer();
    if (customizer && customizer->NeonManager()) customizer->NeonManager()->Upgrade(material);
}
