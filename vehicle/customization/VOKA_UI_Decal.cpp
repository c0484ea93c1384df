#include "vehicle/customization/VOKA_UI_Decal.h"
#include "engine/render/Material.h"
#include "vehicle/customization/VOKA_Customizer.h"
#include "vehicle/customization/VOKA_VehicleUpgrade_DecalManager.h"

void VOKA_UI_Decal::Upgrade()
{
    const Ref<VOKA_Customizer> customizer = Customizer();
    if (customizer && customizer->DecalManager()) customizer->DecalManager()->Upgrade(location, material);
}
