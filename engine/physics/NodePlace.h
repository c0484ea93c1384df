#pragma once
#include "engine/core/Node.h"

// A node seen from one above it, in metres and along that one's axes. Exact far from the world's origin too.
struct NodePlace {
    Vec3 position;
    Quat rotation;

    friend NodePlace operator*(const NodePlace& a, const NodePlace& b) // b lies on a
    {
        return {a.position + a.rotation * b.position, a.rotation * b.rotation};
    }
    static NodePlace On(const Node& above, const Node& below)
    {
        NodePlace place;
        for (const Node* n = &below; n && n != &above; n = n->Parent().Pointer()) {
            place.position = n->LocalPosition() + n->LocalRotation() * Scaled(n->LocalScale(), place.position);
            place.rotation = n->LocalRotation() * place.rotation;
        }
        place.position = Scaled(above.Scale(), place.position);
        return place;
    }
};
