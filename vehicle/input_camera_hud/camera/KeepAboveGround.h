#pragma once
#include "engine/math/Vec.h"

// A camera's place, raised to `height` above the ground there if it is lower: from under the ground there is no street
// to be seen.
Vec3 KeepAboveGround(Vec3 place, float height);
