#pragma once
#include "engine/core/Object.h"
#include "engine/math/Vec.h"
#include <string>

class Mesh;

// A car as one mesh of few triangles about its origin, coloured by its vertices: to stand along a street, or for
// traffic.
enum class PlainCar { Near, Far }; // some 3000 and 500 triangles
Ref<Mesh> BuildPlainCar(const std::string& name, Colour paint, PlainCar detail);

// The same for traffic: a part of its own for all that gets a material of its own. The near one has no wheels.
enum class TrafficPart { Paint, Rest, Headlamps, TailLamps, LeftIndicators, RightIndicators }; // far: the first two
Ref<Mesh> BuildTrafficBody(const std::string& name, PlainCar detail);
Ref<Mesh> BuildPlainWheel(const std::string& name, float side); // about its hub; side 1 = right, -1 = left
