#include "engine/physics/ColliderRay.h"
#include "engine/physics/ColliderSearch.h"
#include "engine/physics/contacts/ShapeRays.h"

void CollidersIn(const btVector3& low, const btVector3& high, const Body& except, std::vector<ColliderCore*>& list)
{
    list.clear();
    WalkIn(low, high, [&](ColliderCore& c) {
        if (!c.isTrigger && (!c.body || &c.body->owner != &except)) list.push_back(&c);
    });
}

bool ColliderRay::Cast()
{
    if (!Finite(from) || !Finite(to) || (to - from).fuzzyZero()) return false;
    ShapeHit nearest;
    collider = nullptr;
    const auto test = [&](ColliderCore& c) {
        ShapeHit hit = nearest;
        if (c.isTrigger || !c.owner.IsActiveAndEnabled() || !RayHits(c, from, to, hit)) return;
        if (accept && !accept(c.owner, context)) return;
        nearest = hit;
        collider = &c.owner;
    };
    if (among)
        for (ColliderCore* c : *among) test(*c);
    else WalkAlong(from, to, 0, test);
    if (!collider) return false;
    point = nearest.point;
    normal = nearest.normal;
    distance = nearest.fraction * (to - from).length();
    return true;
}
