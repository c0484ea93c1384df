#pragma once
#include "engine/core/Object.h"
#include "engine/math/Vec.h"
#include <string>

class Mesh;

// A car as one mesh of few triangles about its origin, coloured by its vertices: to stand along a street, or for
// traffic.
enum class PlainCar { Near, Far }; // some 3000 and 500 triangles
Ref<Mesh> BuildPlainCar(const std::string& name, Colour paint, PlainCar detail);

// The same for traffic: a part of its own for all that gets a material of its own.
enum class TrafficPart { Paint, Rest, Headlamps, TailLamps, LeftIndicators, RightIndicators };
struct TrafficShape {
    Ref<Mesh> near;      // without wheels
    Ref<Mesh> far;       // with wheels; has the first two parts alone
    Ref<Mesh> wheels[2]; // left and right, about their hubs
};
const TrafficShape& TrafficShapeOf(const std::string& name); // made at first use, then kept
