#pragma once
// One of Bullet's manifolds holds up to four points between two colliders. What the passes around the solver ask of it.
#include "engine/physics/BodyCore.h"
#include "engine/physics/ColliderCore.h"
#include "engine/physics/contacts/TouchKey.h"
#include <BulletCollision/NarrowPhaseCollision/btPersistentManifold.h>

inline BodyCore* BodyBehind(const btCollisionObject& o)
{
    return o.getUserIndex() == tagBody ? static_cast<BodyCore*>(o.getUserPointer()) : nullptr;
}

inline ColliderCore* ColliderBehind(const btCollisionObject& o, int child)
{
    if (BodyCore* body = BodyBehind(o))
        return child >= 0 && child < int(body->solids.size()) ? body->solids[child] : nullptr;
    return o.getUserIndex() == tagCollider ? static_cast<ColliderCore*>(o.getUserPointer()) : nullptr;
}

// What stands still and is near this body; none when the manifold is another body's.
inline const ColliderCore* StaticBeside(const btCollisionObject& body, const btPersistentManifold& m)
{
    if (m.getBody0() != &body && m.getBody1() != &body) return nullptr;
    return ColliderBehind(m.getBody0() == &body ? *m.getBody1() : *m.getBody0(), -1);
}

struct ManifoldSides { // its colliders
    ColliderCore *first, *second;
    explicit ManifoldSides(const btPersistentManifold& m)
        : first(ColliderBehind(*m.getBody0(), m.getContactPoint(0).m_index0)),
          second(ColliderBehind(*m.getBody1(), m.getContactPoint(0).m_index1))
    {
    }
    explicit operator bool() const { return first && second; }
};

inline TouchKey KeyOf(const btPersistentManifold& m)
{
    return KeyOf(m.getBody0()->getUserPointer(), m.getBody1()->getUserPointer());
}

inline btVector3 VelocityBefore(const BodyCore* body, const btVector3& point)
{
    return body ? body->velocityBefore + body->spinBefore.cross(point - body->centreBefore) : btVector3(0, 0, 0);
}

// Before the solver: the speed of one body seen from the other.
inline btVector3 Closing(const btPersistentManifold& m, const btVector3& point)
{
    return VelocityBefore(BodyBehind(*m.getBody0()), point) - VelocityBefore(BodyBehind(*m.getBody1()), point);
}

inline btScalar Deepest(const btPersistentManifold& m)
{
    btScalar deepest = 1;
    for (int p = 0; p < m.getNumContacts(); ++p) deepest = btMin(deepest, m.getContactPoint(p).getDistance());
    return deepest;
}
