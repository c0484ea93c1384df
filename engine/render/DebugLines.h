#pragma once
#include "engine/math/Vec.h"
#include <cstdint>
#include <vector>

namespace DebugLines { // what Debug::Line and the others have collected
struct Corner {
    Vec3 position;
    uint32_t colour;
    double until; // s, game time
};
const std::vector<Corner>& Current();
void FrameDrawn(); // drops what is over
} // namespace DebugLines
