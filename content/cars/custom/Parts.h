#pragma once
#include "engine/core/Object.h"
#include <vector>

struct CarData;
class Material;
class Node;
class VOKA_VehicleUpgrade_Decal;
class VOKA_VehicleUpgrade_Neon;
class VOKA_VehicleUpgrade_Siren;
class VOKA_VehicleUpgrade_Spoiler;

// Parts that stand ready on a car, switched off, until the player chooses them. They hang on the panel that carries
// them and go where it goes.
std::vector<Ref<VOKA_VehicleUpgrade_Spoiler>> AddSpoilers(Node& root, const CarData& car, Ref<Material> paint);
std::vector<Ref<VOKA_VehicleUpgrade_Siren>> AddSirens(Node& root, const CarData& car);
std::vector<Ref<VOKA_VehicleUpgrade_Decal>> AddDecals(Node& parent, const CarData& car); // front, back, left, right
Ref<VOKA_VehicleUpgrade_Neon> AddNeon(Node& parent, const CarData& car);
