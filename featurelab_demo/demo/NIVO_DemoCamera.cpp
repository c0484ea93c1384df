#include "featurelab_demo/demo/NIVO_DemoCamera.h"
#include "engine/math/Random.h"
#include "engine/render/Model.h"
#include "traffic_ai/traffic/NIVO_CarController.h"
#include "traffic_ai/traffic/NIVO_GetBounds.h"
#include "traffic_ai/traffic/NIVO_SceneManager.h"

static Vec3 SizeOf(Node& target)
{
    const Vec3 drawn = NIVO_GetBounds::GetBounds(target).Size();
    if (!IsZero(drawn)) return drawn;
    Box whole; // a car behind houses has its renderers off
    target.EachInTree<Model>(Which::Active, [&](Model& model) { whole.Include(model.WorldBounds()); });
    return whole.IsEmpty() ? Vec3{} : whole.Size();
}

Routine NIVO_DemoCamera::PickWhenThereIsTraffic()
{
    while (NIVO_SceneManager::Instance()->allVehicles.empty()) co_await NextFrame();
    PickRandom();
}

void NIVO_DemoCamera::PickRandom()
{
    if (!pickRandomVehicleOnStart) return;
    std::vector<Ref<NIVO_CarController>> cars = NIVO_SceneManager::Instance()->allVehicles;
    std::erase_if(cars, [](Ref<NIVO_CarController> car) { return !car || !car->node->OwnActive(); });
    if (!cars.empty()) SetTarget(Random::Pick(cars)->node);
}

void NIVO_DemoCamera::SetTarget(Ref<Node> target)
{
    targetVehicle = target;
    if (!target || !autoCalculateDistanceAndHeight) return;
    distance = Length(SizeOf(*target));
    height = 0.35f * distance;
}

void NIVO_DemoCamera::AfterFrame()
{
    if (!targetVehicle) return;
    const Vec3 car = targetVehicle->Position();
    node->SetPosition(car - targetVehicle->Forward() * distance + node->Up() * height);
    node->LookAt(car);
}
