#pragma once
#include "engine/core/Object.h"
#include "engine/math/Vec.h"
#include <string>

class Mesh;

// A car as one mesh of few triangles about its origin, coloured by its vertices: to stand along a street, or for
// traffic.
enum class PlainCar { Near, Far }; // some 3000 and 500 triangles
Ref<Mesh> BuildPlainCar(const std::string& name, Colour paint, PlainCar detail);
