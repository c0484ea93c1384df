#pragma once
// Exact tests against single colliders, in double precision. Only .cpp files of this folder include it.
#include "engine/physics/PhysicsCore.h"

struct ShapeHit {
    btScalar fraction = 1; // of the way; on entry: hits farther away do not count
    btVector3 point, normal;
};

btVector3 OnTriangle(const btVector3* triangle, const btVector3&); // its nearest point


struct SurfacePoint {    // of a convex shape, nearest to a point; all in the shape's own frame
    btScalar distance;   // negative inside
    btVector3 point, normal;
};
SurfacePoint NearestSurface(const ColliderCore&, const btVector3&);

// Shapes that contain the start and back faces are not hit.
bool RayHits(const ColliderCore&, const btVector3& from, const btVector3& to, ShapeHit&);
// A sphere on its way. Touching at the start gives fraction 0; a shape that contains the start is not hit.
bool SphereHits(const ColliderCore&, btScalar radius, const btVector3& from, const btVector3& to, ShapeHit&);
// The distance from a point, 0 inside; never more than `reach`.
btScalar DistanceTo(const ColliderCore&, const btVector3& point, btScalar reach);
bool ShapesTouch(const ColliderCore&, const ColliderCore&);

// False when they were together before the move, or when one is a surface.
bool FindMeeting(const ColliderCore& a, const ColliderCore& b, const btVector3& way, Meeting&);
