#include "vehicle/customization/VOKA_VehicleUpgrade_Neon.h"
#include "engine/render/Decal.h"
#include "vehicle/core/VOKA_Settings.h"
#include "vehicle/customization/ProjectorSetup.h"

void VOKA_VehicleUpgrade_Neon::SetNeonMaterial(Ref<Material> material)
{
    if (FindProjector(neonRenderer, *node)) neonRenderer->material = material;
}

void VOKA_VehicleUpgrade_Neon::Validate()
{
    SetUpProjector(FindProjector(neonRenderer, *node), VOKASettings() ? VOKASettings()->defaultNeonMaterial : nullptr);
}
