#include "vehicle/core/VOKA_GroundMaterials.h"
#include "engine/core/Assets.h"
#include "vehicle/effects/VOKA_WheelSlipParticles.h"

Ref<VOKA_GroundMaterials> VOKA_GroundMaterials::Instance()
{
    return LoadAsset<VOKA_GroundMaterials>("VOKA_GroundMaterials");
}

void VOKA_GroundMaterials::CheckWheelPrefabsForMissingScript()
{
    for (GroundMaterialFrictions& ground : frictions)
        if (ground.groundParticles) ground.groundParticles->GetOrAdd<VOKA_WheelSlipParticles>();
}
