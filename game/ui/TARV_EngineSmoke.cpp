#include "game/ui/TARV_EngineSmoke.h"
#include "engine/core/Node.h"
#include "engine/math/Numbers.h"
#include "engine/render/Particles.h"
#include "game/core/ATARV_Vehicle.h"

void TARV_EngineSmoke::SetDefaults()
{
    engineSmokeParticle = node->Get<Particles>();
    node->SetLocalPosition(positionOffset);
}

void TARV_EngineSmoke::Frame()
{
    if (!Identical(node->LocalPosition(), positionOffset)) node->SetLocalPosition(positionOffset);
    if (!engineSmokeParticle) return;
    if (!vehicle) vehicle = node->InParents<ATARV_Vehicle>();
    engineSmokeParticle->emission = vehicle && vehicle->health < healthThreshold;
    if (engineSmokeParticle->emission)
        engineSmokeParticle->rate = Lerp(minimumEmission, maximumEmission, Clamp01((100 - vehicle->health) / 100));
}
