#pragma once
#include "content/places/town/Dice.h"
#include "engine/render/MeshBuilder.h"

// Cars that only stand there, about 200 triangles each. `paint` takes what shines, `plain` tyres and lamps.
struct ParkedCarMeshes {
    MeshBuilder paint, plain;
};
Vec3 AddParkedCar(ParkedCarMeshes&, Vec3 foot, Quat rotation, Dice&); // gives its size
