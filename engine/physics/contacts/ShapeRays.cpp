#include "engine/physics/contacts/ShapeRays.h"
#include "engine/physics/CollisionShapes.h"
#include <BulletCollision/CollisionShapes/btConvexPolyhedron.h>
#include <BulletCollision/CollisionShapes/btScaledBvhTriangleMeshShape.h>
#include <BulletCollision/NarrowPhaseCollision/btRaycastCallback.h>

namespace { // in the shape's own frame; inside means no hit
bool RayBox(const btVector3& half, const btVector3& from, const btVector3& way, btScalar& fraction, btVector3& normal)
{
    btScalar enter = -1, leave = fraction;
    int side = -1;
    for (int axis = 0; axis < 3; ++axis) {
        if (way[axis] == 0) {
            if (btFabs(from[axis]) > half[axis]) return false;
            continue;
        }
        const btScalar sign = way[axis] > 0 ? -1 : 1; // of the face that is met first
        const btScalar in = (sign * half[axis] - from[axis]) / way[axis];
        if (in > enter) enter = in, side = axis;
        leave = btMin(leave, (-sign * half[axis] - from[axis]) / way[axis]);
    }
    if (side < 0 || enter < 0 || enter > leave) return false;
    if (enter == 0 && btFabs(from[side]) < half[side]) return false;
    fraction = enter;
    normal.setValue(0, 0, 0);
    normal[side] = way[side] > 0 ? -1 : 1;
    return true;
}

// A sphere of this radius round `centre`; the start lies outside.
bool RaySphere(const btVector3& centre, btScalar radius, const btVector3& from, const btVector3& way,
               btScalar& fraction, btVector3& normal)
{
    const btVector3 offset = from - centre;
    const btScalar a = way.length2(), b = offset.dot(way), c = offset.length2() - radius * radius;
    const btScalar root = b * b - a * c;
    if (c <= 0 || b >= 0 || root < 0) return false;
    const btScalar enter = (-b - btSqrt(root)) / a;
    if (enter < 0 || enter > fraction) return false;
    fraction = enter;
    normal = (offset + way * enter) / radius;
    return true;
}

bool RayCapsule(btScalar radius, btScalar straight, const btVector3& from, const btVector3& way, btScalar& fraction,
                btVector3& normal)
{
    const btVector3 nearest(0, btClamped(from.y(), -straight, straight), 0);
    if ((from - nearest).length2() <= radius * radius) return false;
    bool hit = false;
    const btScalar a = way.x() * way.x() + way.z() * way.z(), b = from.x() * way.x() + from.z() * way.z();
    const btScalar c = from.x() * from.x() + from.z() * from.z() - radius * radius, root = b * b - a * c;
    if (a > 0 && root >= 0) {
        const btScalar enter = (-b - btSqrt(root)) / a;
        const btVector3 at = from + way * enter;
        if (enter >= 0 && enter <= fraction && btFabs(at.y()) <= straight) {
            fraction = enter;
            normal = btVector3(at.x(), 0, at.z()) / radius;
            hit = true;
        }
    }
    for (btScalar end : {-straight, straight})
        hit |= RaySphere(btVector3(0, end, 0), radius, from, way, fraction, normal);
    return hit;
}

bool RayHull(const btConvexPolyhedron& hull, const btVector3& from, const btVector3& way, btScalar& fraction,
             btVector3& normal)
{
    btScalar enter = -1, leave = fraction;
    for (int i = 0; i < hull.m_faces.size(); ++i) {
        const btScalar* plane = hull.m_faces[i].m_plane;
        const btVector3 n(plane[0], plane[1], plane[2]);
        const btScalar height = n.dot(from) + plane[3], speed = n.dot(way);
        if (speed == 0) {
            if (height > 0) return false;
            continue;
        }
        const btScalar at = -height / speed;
        if (speed > 0) leave = btMin(leave, at);
        else if (at > enter) enter = at, normal = n;
    }
    if (enter < 0 || enter > leave) return false;
    fraction = enter;
    return true;
}

struct RaySurface : btTriangleRaycastCallback {
    btVector3 normal;
    bool hit = false;
    RaySurface(const btVector3& from, const btVector3& to, btScalar fraction)
        : btTriangleRaycastCallback(from, to, kF_FilterBackfaces | kF_KeepUnflippedNormal)
    {
        m_hitFraction = fraction;
    }
    btScalar reportHit(const btVector3& n, btScalar fraction, int, int) override
    {
        normal = n;
        hit = true;
        return m_hitFraction = fraction;
    }
};
} // namespace

bool RayHits(const ColliderCore& c, const btVector3& from, const btVector3& to, ShapeHit& hit)
{
    const btTransform place = c.WorldPose();
    btVector3 start = place.invXform(from), end = place.invXform(to), normal;
    const btVector3 way = end - start;
    btScalar fraction = hit.fraction;
    bool found = false;
    switch (c.kind) {
    case ShapeKind::Box: found = RayBox(c.half, start, way, fraction, normal); break;
    case ShapeKind::Sphere: found = RaySphere(btVector3(0, 0, 0), c.half.x(), start, way, fraction, normal); break;
    case ShapeKind::Capsule: found = RayCapsule(c.half.x(), c.half.y(), start, way, fraction, normal); break;
    case ShapeKind::Hull: found = RayHull(c.Polyhedron(), start, way, fraction, normal); break;
    case ShapeKind::Surface: {
        auto& scaled = *static_cast<btScaledBvhTriangleMeshShape*>(c.shape);
        const btVector3 scale = scaled.getLocalScaling();
        const bool mirrored = scale.x() * scale.y() * scale.z() < 0; // then the other side is the front
        RaySurface surface(start / scale, end / scale, fraction);
        if (mirrored) surface.m_flags = btTriangleRaycastCallback::kF_KeepUnflippedNormal;
        c.meshShapes->surface->performRaycast(&surface, start / scale, end / scale);
        found = surface.hit;
        fraction = surface.m_hitFraction;
        normal = surface.normal / scale;
        if (mirrored) normal = -normal;
        found = found && normal.dot(way) < 0;
        break;
    }
    case ShapeKind::None: break;
    }
    if (!found) return false;
    hit.fraction = fraction;
    hit.point = from + (to - from) * fraction;
    hit.normal = (place.getBasis() * normal).normalized();
    return true;
}
