#pragma once
#include "engine/core/Object.h"
#include <string>
#include <vector>

class Material;

// What cars can carry: pictures on the body and glows on the road. Their order is that of stored choices.
const std::vector<Ref<Material>>& DecalMaterials();
const std::vector<Ref<Material>>& NeonMaterials();
Ref<Material> PoliceDecal();
Ref<Material> EmptyDecal(); // "decal_Null"
Ref<Material> EmptyNeon();  // "neon_Null"
