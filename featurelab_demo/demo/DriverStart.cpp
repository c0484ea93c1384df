#include "featurelab_demo/demo/DriverStart.h"
#include "engine/core/Assets.h"
#include "engine/core/Log.h"
#include "game/core/TARV.h"
#include "traffic_ai/police/TARV_AI_Cop.h"
#include "vehicle/core/VOKA.h"
#include "vehicle/core/VOKA_CarController.h"

void DriverStart::Started()
{
    const Ref<VOKA_CarController> car = LoadAsset<VOKA_CarController>(vehicle);
    if (!car) return LogError("There is no vehicle \"" + vehicle + "\" to drive here.");
    const Vec3 place = node->Position() + Vec3{0, 0.5f, 0};
    if (car->node->Get<TARV_AI_Cop>()) TARV::CreateCop(car->node, place, node->Rotation());
    else VOKA::SpawnVOK(car, place, node->Rotation(), false, true, true);
}
