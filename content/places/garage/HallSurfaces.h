#pragma once
#include "engine/core/Object.h"

class Material;

inline constexpr float hallWallHeight = 7; // m

// The looks of the garage's hall. The light on walls and floor is painted into them: it costs nothing, at any quality.
namespace hall_surfaces {
Ref<Material> Bricks();   // one bay of a wall
Ref<Material> Concrete(); // the same
Ref<Material> Floor();    // all of it; a little see-through
Ref<Material> Things();   // coloured by the mesh
Ref<Material> Lamps();    // glows in the colours of the mesh
} // namespace hall_surfaces
