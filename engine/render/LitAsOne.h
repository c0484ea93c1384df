#pragma once
#include "engine/core/Component.h"
#include "engine/core/Fields.h"
#include "engine/math/Vec.h"
#include <cstdint>

// Sits on the root of a thing of many models, a car for one. The same lamps light them all: if each chose its own, an
// edge of light would run between neighbours, and the choice would cost more.
class LitAsOne : public Component {
public:
    Vec3 extents{2, 0.8f, 2}; // m about the root, any way round: from where lamps count as near
    float reach = 4;          // m; what has come off and lies further away is lit by its own

    FIELDS(Component, extents, reach)

private:
    friend class Surfaces;
    uint32_t chosenFor = 0; // number of the picture
    uint8_t lampCount = 0;
    uint16_t lamps[8];
};
