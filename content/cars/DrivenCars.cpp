#include "content/cars/DrivenCars.h"
#include "content/cars/Cars.h"
#include "engine/core/Assets.h"
#include "traffic_ai/VOKA_AI.h"
#include "traffic_ai/VOKA_AIDynamicObstacleAvoidance.h"
#include "vehicle/core/VOKA_CarController.h"
#include "vehicle/core/VOKA_OtherAddons.h"

namespace {
// In a town: bends are tight, and walls stand close to them.
Ref<VOKA_AI> AddDriver(Node& root)
{
    const Ref<VOKA_CarController> car = root.Get<VOKA_CarController>();
    const Ref<VOKA_AI> driver = NewNode("VOKA_AI", car->OtherAddonsManager()->node)->Add<VOKA_AI>();
    driver->waypointReachThreshold = 7;
    driver->raceLookAhead = 30;
    driver->lookAheadPerKph = 0.2f;

    driver->Agent(); // the eyes look for it when they wake
    const Ref<VOKA_AIDynamicObstacleAvoidance> eyes = driver->node->Add<VOKA_AIDynamicObstacleAvoidance>();
    for (const char* layer : {"VOKA_Vehicle", "NIVO_TrafficVehicle", "VOKA_Prop"})
        eyes->dynamicObstacleLayers |= LayerBit(LayerNamed(layer));
    eyes->detectionRadius = 45; // it drives fast, and brakes for what it can't pass at that speed
    eyes->emergencyBrakeDistance = 18;
    eyes->maxSteerInput = 0.6f;
    eyes->riskThreshold = 0.45f; // oncoming cars in their own lane are none
    eyes->safetyMargin = 0.8f;
    eyes->poolUpdateInterval = 0.1f;
    return driver;
}

void BuildRacer(Node& root)
{
    BuildCar(root);
    AddDriver(root);
}
} // namespace

void OfferDrivenCars()
{
    for (const char* name : {"Sport_Coupe", "Hatchback"}) OfferTemplate("AI Vehicles/" + std::string(name), BuildRacer);
}
