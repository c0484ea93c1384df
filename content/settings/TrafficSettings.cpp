#include "content/settings/TrafficSettings.h"
#include "content/cars/TrafficCars.h"
#include "engine/core/Assets.h"
#include "traffic_ai/traffic/NIVO_CarController.h"
#include "traffic_ai/traffic/NIVO_Settings.h"
#include "traffic_ai/traffic/NIVO_TrafficLight.h"

void OfferTrafficSettings()
{
    OfferAsset<NIVO_Settings>("NIVO_Settings", [](NIVO_Settings&) {});
    OfferAsset<NIVO_VehicleTypes>("NIVO_VehicleTypes", [](NIVO_VehicleTypes&) {});
    OfferAsset<NIVO_AssetPaths>("NIVO_AssetPaths", [](NIVO_AssetPaths& paths) {
        for (const TrafficCar& car : TrafficCars())
            paths.demoVehicles.push_back(LoadAsset<NIVO_CarController>(car.name));
        paths.trafficLight = LoadAsset<Node>("Traffic_Light")->InTree<NIVO_TrafficLight>(Which::All);
    });
}
