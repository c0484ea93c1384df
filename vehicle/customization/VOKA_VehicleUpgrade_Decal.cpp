#include "vehicle/customization/VOKA_VehicleUpgrade_Decal.h"
#include "engine/render/Decal.h"
#include "vehicle/core/VOKA_Settings.h"
#include "vehicle/customization/ProjectorSetup.h"

void VOKA_VehicleUpgrade_Decal::SetDecal(Ref<Material> material)
{
    if (FindProjector(decalRenderer, *node)) decalRenderer->material = material;
}

void VOKA_VehicleUpgrade_Decal::Validate()
{
    SetUpProjector(FindProjector(decalRenderer, *node),
                   VOKASettings() ? VOKASettings()->defaultDecalMaterial : nullptr);
}
