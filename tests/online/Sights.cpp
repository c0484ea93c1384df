#include "tests/online/Sights.h"
#include "engine/audio/Source.h"
#include "engine/net/NetView.h"
#include "traffic_ai/police/TARV_CopsManager.h"
#include "traffic_ai/traffic/NIVO_CarController.h"

static Sight Of(Node& car) { return {car.Get<NetView>()->Id(), car.name, car.Position(), car.Forward()}; }

Sights SeeTraffic()
{
    Sights cars;
    for (const Ref<NIVO_CarController>& car : All<NIVO_CarController>())
        if (!car->IsHidden()) cars.emplace_back(Of(*car->node)).paint = car->syncedBodyColor;
    return cars;
}

Sights SeePolice()
{
    Sights cars;
    for (const Ref<TARV_AI_Cop>& cop : TARV_CopsManager::Instance()->allCops) {
        cars.push_back(Of(*cop->node));
        cars.back().health = cop->health;
        cars.back().siren = cop->sirenAudio->IsEnabled();
    }
    return cars;
}

const Sight* Find(const Sights& cars, int view)
{
    const auto found = std::ranges::find(cars, view, &Sight::view);
    return found == cars.end() ? nullptr : &*found;
}
