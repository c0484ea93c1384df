#pragma once
// How far a point is from a shape. All but DistanceTo in the shape's own frame.
#include "engine/physics/ColliderCore.h"

btVector3 OnTriangle(const btVector3* triangle, const btVector3&); // its nearest point

struct NearestPoint {      // of a shape's surface
    btScalar distance = 0; // 0 inside
    btVector3 point;
};
NearestPoint FromOutside(const ColliderCore&, const btVector3&); // not of a surface

struct SurfacePoint {
    btScalar distance; // negative inside
    btVector3 point, normal;
};
SurfacePoint NearestSurface(const ColliderCore&, const btVector3&); // of a convex shape

// In the world: 0 inside, never more than `reach`.
btScalar DistanceTo(const ColliderCore&, const btVector3& point, btScalar reach);
