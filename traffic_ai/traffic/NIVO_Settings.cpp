#include "traffic_ai/traffic/NIVO_Settings.h"
#include "engine/core/Assets.h"
#include "traffic_ai/traffic/NIVO_CarController.h"
#include "traffic_ai/traffic/NIVO_TrafficLight.h"
#include "traffic_ai/traffic/NIVO_VehicleTypes.h"

template<class T> static Ref<T> Cached(const char* name)
{
    static Ref<T> asset;
    return asset ? asset : asset = LoadAsset<T>(name);
}

Ref<NIVO_Settings> NIVO_Settings::Instance() { return Cached<NIVO_Settings>("NIVO_Settings"); }
Ref<NIVO_AssetPaths> NIVO_AssetPaths::Instance() { return Cached<NIVO_AssetPaths>("NIVO_AssetPaths"); }
Ref<NIVO_VehicleTypes> NIVO_VehicleTypes::Instance() { return Cached<NIVO_VehicleTypes>("NIVO_VehicleTypes"); }
