#pragma once
#include "engine/math/Vec.h"
#include <string_view>

class MeshBuilder;

// A plate of 0.52 x 0.11 m that faces along the rotation's z, with capital letters and digits.
void AddNumberPlate(MeshBuilder& mesh, Vec3 middle, Quat facing, std::string_view text);
void AddPlainPlate(MeshBuilder& mesh, Vec3 middle, Quat facing); // for traffic: blots in place of letters
