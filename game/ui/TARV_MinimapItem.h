#pragma once
#include "engine/math/Vec.h"
#include "game/core/ATARV_Component.h"

// The sign of one vehicle on the map.
class TARV_MinimapItem : public ATARV_Component {
public:
    Ref<Node> root;          // that it follows
    Vec3 offset{0, 25, 0};   // m, world

    void SetRoot(Ref<Node> vehicle) { root = vehicle; }

    FIELDS(ATARV_Component, root, offset)
};
