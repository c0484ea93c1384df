#include "featurelab_demo/demo/PlayerStart.h"
#include "engine/core/Assets.h"
#include "engine/core/Log.h"
#include "vehicle/core/VOKA.h"
#include "vehicle/core/VOKA_CarController.h"
#include "vehicle/effects/VOKA_Lights.h"

void PlayerStart::Started()
{
    const Ref<VOKA_CarController> car = LoadAsset<VOKA_CarController>(vehicle);
    if (!car) return LogError("There is no vehicle \"" + vehicle + "\" to start with.");
    const Ref<VOKA_CarController> player =
        VOKA::SpawnVOK(car, node->Position() + Vec3{0, height, 0}, node->Rotation(), true, true, true);
    if (player && player->Lights()) player->Lights()->lowBeamHeadlights = headlights;
}
