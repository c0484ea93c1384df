#pragma once
#include "content/cars/body/BodyMeshes.h"
#include "engine/render/MeshBuilder.h"
#include <array>
#include <string_view>

// What is screwed onto the panels: grille, mirrors, handles, wipers, exhausts, number plates. Part 0 has the car's
// paint, part 1 is plain.
void AddFittings(std::array<MeshBuilder, BodyMeshes::placeCount>& panels, const BodyShape& shape, const CarData& car,
                 std::string_view plate);

// The inside as one mesh, without the steering wheel.
void AddCabin(MeshBuilder& mesh, const CarData& car);
Vec3 SteeringWheelPlace(const CarData& car);
Ref<Mesh> BuildSteeringWheel();
