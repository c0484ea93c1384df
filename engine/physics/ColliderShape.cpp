// From a collider's fields to the shape that Bullet and the tests in contacts/ work with.
#include "engine/physics/ColliderCore.h"
#include "engine/physics/CollisionShapes.h"
#include <BulletCollision/CollisionShapes/btBoxShape.h>
#include <BulletCollision/CollisionShapes/btCapsuleShape.h>
#include <BulletCollision/CollisionShapes/btConvexHullShape.h>
#include <BulletCollision/CollisionShapes/btConvexPolyhedron.h>
#include <BulletCollision/CollisionShapes/btScaledBvhTriangleMeshShape.h>
#include <BulletCollision/CollisionShapes/btSphereShape.h>

namespace {
constexpr btScalar thinnest = 0.0005; // m, half an edge

btVector3 Absolute(Vec3 v) { return {std::fabs(v.x), std::fabs(v.y), std::fabs(v.z)}; }

// Faces and edges let boxes and hulls meet at all corners at once. Working them out costs more than scaling those of
// a unit cube.
void AddBoxFeatures(btPolyhedralConvexShape& shape, const btVector3& half)
{
    static const btConvexHullShape* const unit = [] {
        auto* cube = new btConvexHullShape;
        for (int i = 0; i < 8; ++i) cube->addPoint(btVector3(i & 1 ? 1 : -1, i & 2 ? 1 : -1, i & 4 ? 1 : -1), i == 7);
        cube->initializePolyhedralFeatures();
        return cube;
    }();
    btConvexPolyhedron box = *unit->getConvexPolyhedron();
    for (int i = 0; i < box.m_vertices.size(); ++i) box.m_vertices[i] *= half;
    for (int i = 0; i < box.m_faces.size(); ++i) {
        btScalar* plane = box.m_faces[i].m_plane;
        plane[3] *= btFabs(plane[0]) * half.x() + btFabs(plane[1]) * half.y() + btFabs(plane[2]) * half.z();
    }
    box.m_localCenter.setZero();
    box.m_radius = btMin(half.x(), btMin(half.y(), half.z()));
    box.m_extents = half;
    box.mC.setZero();
    box.mE = half * 2;
    shape.setPolyhedralFeatures(box);
}

btCollisionShape* MakeHull(const std::vector<btVector3>& points, const btVector3& scale)
{
    auto* hull = new btConvexHullShape;
    for (const btVector3& p : points) hull->addPoint(p * scale, false);
    hull->recalcLocalAabb();
    hull->setMargin(shapeSkin);
    hull->initializePolyhedralFeatures();
    return hull;
}
} // namespace

const btConvexPolyhedron& ColliderCore::Polyhedron() const
{
    return *static_cast<btPolyhedralConvexShape*>(shape)->getConvexPolyhedron();
}

btCollisionShape* ColliderCore::MakeBox(const BoxCollider& box, const btVector3& s, bool solidOnBody)
{
    half = Absolute(box.size) * s.absolute() / 2;
    centre.setOrigin(ToBullet(box.centre) * s);
    if (!Finite(half) || !Finite(centre.getOrigin())) return nullptr;
    half.setMax(btVector3(thinnest, thinnest, thinnest));
    kind = ShapeKind::Box;
    btPolyhedralConvexShape* made;
    if (solidOnBody) {
        auto* hull = new btConvexHullShape;
        for (int i = 0; i < 8; ++i)
            hull->addPoint(
                btVector3(i & 1 ? half.x() : -half.x(), i & 2 ? half.y() : -half.y(), i & 4 ? half.z() : -half.z()),
                false);
        hull->recalcLocalAabb();
        made = hull;
    } else made = new btBoxShape(half);
    made->setMargin(std::min(shapeSkin, half[half.minAxis()] / 2));
    if (!isTrigger) AddBoxFeatures(*made, half);
    return made;
}

btCollisionShape* ColliderCore::MakeSphere(const SphereCollider& sphere, const btVector3& s)
{
    const btVector3 size = s.absolute();
    half = btVector3(std::fabs(sphere.radius) * size[size.maxAxis()], 0, 0);
    centre.setOrigin(ToBullet(sphere.centre) * s);
    if (!Finite(half) || !Finite(centre.getOrigin())) return nullptr;
    half.setX(std::max(half.x(), thinnest));
    kind = ShapeKind::Sphere;
    return new btSphereShape(half.x());
}

btCollisionShape* ColliderCore::MakeCapsule(const CapsuleCollider& capsule, const btVector3& s)
{
    const btVector3 size = s.absolute();
    const int axis = std::clamp(capsule.direction, 0, 2);
    const btScalar radius = std::fabs(capsule.radius) * std::max(size[(axis + 1) % 3], size[(axis + 2) % 3]);
    half = btVector3(std::max(radius, thinnest), std::max(std::fabs(capsule.height) * size[axis] / 2 - radius, 0.), 0);
    centre.setOrigin(ToBullet(capsule.centre) * s);
    if (!Finite(half) || !Finite(centre.getOrigin())) return nullptr;
    if (axis != 1) // the shape's own axis is y; the turn is part of its place
        centre.setRotation(btQuaternion(axis == 0 ? btVector3(0, 0, 1) : btVector3(1, 0, 0), SIMD_HALF_PI));
    kind = ShapeKind::Capsule;
    return new btCapsuleShape(half.x(), 2 * half.y());
}

btCollisionShape* ColliderCore::MakeFromMesh(const MeshCollider& user, const btVector3& s, bool solidOnBody)
{
    if (!user.mesh) return nullptr;
    meshShapes = user.mesh->Shapes();
    if (!meshShapes->triangles || !Finite(s)) return nullptr;
    if (user.convex || solidOnBody || isTrigger || body) {
        kind = ShapeKind::Hull;
        return MakeHull(meshShapes->HullPoints(user.mesh->vertices), s);
    }
    kind = ShapeKind::Surface;
    auto* scaled = new btScaledBvhTriangleMeshShape(meshShapes->Surface(), s);
    scaled->setMargin(shapeSkin);
    return scaled;
}

// Sets kind, half and centre, and makes Bullet's shape.
btCollisionShape* ColliderCore::MakeShape(const btVector3& s, bool solidOnBody)
{
    kind = ShapeKind::None;
    centre.setIdentity();
    btCollisionShape* made = nullptr;
    if (auto* box = dynamic_cast<BoxCollider*>(&owner)) made = MakeBox(*box, s, solidOnBody);
    else if (auto* sphere = dynamic_cast<SphereCollider*>(&owner)) made = MakeSphere(*sphere, s);
    else if (auto* capsule = dynamic_cast<CapsuleCollider*>(&owner)) made = MakeCapsule(*capsule, s);
    else if (auto* mesh = dynamic_cast<MeshCollider*>(&owner)) made = MakeFromMesh(*mesh, s, solidOnBody);
    if (made) made->setUserPointer(this);
    return made;
}
