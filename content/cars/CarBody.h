#pragma once
#include "content/cars/CarAssembly.h"

// Puts the visible car and its colliders below the root.
CarWheels BuildCarBody(Node& root, const CarData& car);
