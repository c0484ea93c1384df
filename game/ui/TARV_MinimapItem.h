#pragma once
#include "engine/math/Vec.h"
#include "game/core/ATARV_Component.h"

// A sign on the map: floats over what it stands for and does not turn with it.
class TARV_MinimapItem : public ATARV_Component {
public:
    Ref<Node> root;        // that it follows; none: the top of its own tree
    Vec3 offset{0, 25, 0}; // m, world

    void SetRoot(Ref<Node> vehicle) { root = vehicle; }

    void Created() override;
    void Frame() override;

    FIELDS(ATARV_Component, root, offset)
};
