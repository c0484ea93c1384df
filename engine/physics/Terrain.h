#pragma once
#include "engine/core/Component.h"
#include "engine/core/Fields.h"
#include "engine/math/Vec.h"
#include <vector>

// What a hilly ground is covered with, as a map of texture layers.
class TerrainData : public Asset {
public:
    Vec3 size;                                 // m; the map reaches from the terrain's node along +x and +z
    int alphamapWidth = 0, alphamapHeight = 0; // columns along x, rows along z
    std::vector<float> weights;                // 0..1, by row, column and layer

    FIELDS(Asset, size, alphamapWidth, alphamapHeight, weights)
};

// Marks the collider on its node as such a ground.
class Terrain : public Component {
public:
    Ref<TerrainData> data;

    FIELDS(Component, data)
};
