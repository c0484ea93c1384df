#pragma once
#include "content/cars/PlayerCars.h"
#include <vector>

inline std::vector<const char*> CarNames() // for tests that run with each car
{
    std::vector<const char*> names;
    for (const PlayerCar& car : playerCars) names.push_back(car.name);
    return names;
}
