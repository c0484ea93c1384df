#include "engine/physics/contacts/ContactMaterials.h"
#include "engine/physics/contacts/Manifolds.h"
#include "engine/physics/contacts/RoundContacts.h"

namespace {
constexpr btScalar slowSliding = 0.1;        // m/s
constexpr btScalar rollingResistance = 0.02; // share of the weight, of a ball on a road

// Compared so that not-a-number counts as unset.
float FrictionOf(const Collider& c)
{
    return c.material && c.material->friction >= 0 ? std::min(c.material->friction, 10.f) : 0.6f;
}
float BounceOf(const Collider& c)
{
    return c.material && c.material->bounce >= 0 ? std::min(c.material->bounce, 1.f) : 0.f;
}

btScalar RadiusOf(const ColliderCore& c) { return IsRound(c) ? c.half.x() : 0; }

// Along the sliding, if there is any, and across. The last step's friction is carried over to the new directions.
void SetFrictionDirections(const btPersistentManifold& m, btManifoldPoint& point)
{
    const btVector3 last = point.m_lateralFrictionDir1 * point.m_appliedImpulseLateral1 +
                           point.m_lateralFrictionDir2 * point.m_appliedImpulseLateral2;
    const btVector3& normal = point.m_normalWorldOnB;
    btVector3 sliding = Closing(m, point.getPositionWorldOnB());
    sliding -= normal * normal.dot(sliding);
    if (sliding.length() > slowSliding) {
        point.m_lateralFrictionDir1 = sliding.normalized();
        point.m_lateralFrictionDir2 = normal.cross(point.m_lateralFrictionDir1);
    } else btPlaneSpace1(normal, point.m_lateralFrictionDir1, point.m_lateralFrictionDir2);
    point.m_contactPointFlags |= BT_CONTACT_FLAG_LATERAL_FRICTION_INITIALIZED;
    point.m_appliedImpulseLateral1 = last.dot(point.m_lateralFrictionDir1);
    point.m_appliedImpulseLateral2 = last.dot(point.m_lateralFrictionDir2);
}

} // namespace

void SetMaterials(btPersistentManifold& m, const ColliderCore& first, const ColliderCore& second)
{
    const float friction = (FrictionOf(first.owner) + FrictionOf(second.owner)) / 2;
    const btScalar rolling = rollingResistance * (RadiusOf(first) + RadiusOf(second)); // N·m for each N
    const float bounce = std::max(BounceOf(first.owner), BounceOf(second.owner));
    for (int p = 0; p < m.getNumContacts(); ++p) {
        btManifoldPoint& point = m.getContactPoint(p);
        point.m_combinedFriction = friction;
        point.m_combinedRestitution = bounce;
        point.m_combinedRollingFriction = point.m_combinedSpinningFriction = rolling;
        SetFrictionDirections(m, point);
    }
}
