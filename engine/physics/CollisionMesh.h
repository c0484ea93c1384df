#pragma once
#include "engine/core/Object.h"
#include "engine/math/Vec.h"
#include <cstdint>
#include <memory>
#include <vector>

struct CollisionShapes; // built from the triangles when first used, shared by all colliders

// Triangles for a MeshCollider. The front of (a, b, c) is the side to which cross(b - a, c - a) points.
class CollisionMesh : public Asset {
public:
    std::vector<Vec3> vertices;
    std::vector<uint32_t> indices; // three for each triangle

    CollisionMesh();
    ~CollisionMesh() override;

private:
    friend class MeshCollider;
    friend struct ColliderCore;
    const std::shared_ptr<CollisionShapes>& Shapes();
    std::shared_ptr<CollisionShapes> shapes;
};
