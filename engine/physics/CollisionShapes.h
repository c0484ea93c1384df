#pragma once
// What Bullet makes of a CollisionMesh: once for all colliders that show it, and only what they need.
#include "engine/math/Box.h"
#include <BulletCollision/CollisionShapes/btBvhTriangleMeshShape.h>
#include <BulletCollision/CollisionShapes/btTriangleIndexVertexArray.h>
#include <memory>
#include <vector>

constexpr btScalar shapeSkin = 0.001; // m, Bullet's margin; its default makes every hull 4 cm bigger

struct CollisionShapes {
    std::unique_ptr<btTriangleIndexVertexArray> triangles; // none when the mesh is broken
    std::unique_ptr<btBvhTriangleMeshShape> surface;
    std::vector<btVector3> hull; // few points
    Box bounds;

    btBvhTriangleMeshShape* Surface();
    const std::vector<btVector3>& HullPoints(const std::vector<Vec3>& vertices);
};
