#include "engine/physics/WhoTouches.h"
#include "engine/core/Frame.h"
#include "engine/physics/BodyCore.h"
#include "engine/physics/ColliderCore.h"
#include "engine/physics/Layers.h"
#include "engine/physics/PhysicsWorld.h"
#include "engine/physics/contacts/Manifolds.h"
#include <unordered_set>

// Pairs of colliders that ignore each other.
struct IgnoredPairs {
    struct Pair {
        uint64_t a, b; // keys, a < b
        bool operator==(const Pair&) const = default;
    };
    struct Hash {
        size_t operator()(const Pair& p) const
        {
            return (p.a * 0x9E3779B97F4A7C15ull ^ p.b * 0xC2B2AE3D27D4EB4Full) >> 8;
        }
    };
    std::unordered_set<Pair, Hash> pairs;
    size_t pruneAt = 4096;

    static Pair Of(uint64_t a, uint64_t b) { return a < b ? Pair{a, b} : Pair{b, a}; }
    static bool Alive(uint64_t key)
    {
        const ObjectSlot& slot = objectSlots[uint32_t(key)];
        return slot.object && slot.generation == uint32_t(key >> 32);
    }
    void Set(Collider& a, Collider& b, bool on)
    {
        if (on ? !pairs.insert(Of(a.Key(), b.Key())).second : !pairs.erase(Of(a.Key(), b.Key()))) return;
        a.ignoredPairs += on ? 1 : -1;
        b.ignoredPairs += on ? 1 : -1;
        if (!on || PhysicsWorld::Get().contacts.Touching(a, b))
            Wake(a), Wake(b);         // they may push each other again, or no longer hold each other
        if (pairs.size() > pruneAt) { // drop those whose colliders are gone
            std::erase_if(pairs, [](const Pair& p) { return !Alive(p.a) || !Alive(p.b); });
            pruneAt = std::max<size_t>(4096, pairs.size() * 2);
        }
    }
    static void Wake(Collider& c)
    {
        if (ColliderCore* core = ColliderCore::Of(c); core && core->body) core->body->Wake();
    }
    static int Count(const Collider& c) { return c.ignoredPairs; }
};

static IgnoredPairs ignoredPairs;
static AtStartFunction resetIgnoredPairs{[] { ignoredPairs = {}; }};

void SetIgnored(Ref<Collider> a, Ref<Collider> b, bool on)
{
    if (a && b && !(a == b)) ignoredPairs.Set(*a, *b, on);
}

bool Ignored(Ref<Collider> a, Ref<Collider> b)
{
    return a && b && IgnoredPairs::Count(*a) && IgnoredPairs::Count(*b) &&
           ignoredPairs.pairs.contains(IgnoredPairs::Of(a.Key(), b.Key()));
}

bool HasIgnored(const Collider& c) { return IgnoredPairs::Count(c) > 0; }

bool MayTouch(const Collider& a, const Collider& b)
{
    const int layerA = a.node->layer, layerB = b.node->layer;
    if (!LayersCollide(layerA, layerB)) return false;
    if (a.excludedLayers & LayerBit(layerB) || b.excludedLayers & LayerBit(layerA)) return false;
    if (!a.IsActiveAndEnabled() || !b.IsActiveAndEnabled()) return false;
    return !IgnoredPairs::Count(a) || !IgnoredPairs::Count(b) ||
           !ignoredPairs.pairs.contains(IgnoredPairs::Of(a.Key(), b.Key()));
}

bool PhysicsDispatcher::needsCollision(const btCollisionObject* a, const btCollisionObject* b)
{
    if (!needsResponse(a, b) || (!a->isActive() && !b->isActive())) return false;
    return a->checkCollideWith(b) && b->checkCollideWith(a); // joined bodies may not
}

bool PhysicsDispatcher::needsResponse(const btCollisionObject* a, const btCollisionObject* b)
{
    if (!a->hasContactResponse() || !b->hasContactResponse()) return false;
    if (a->isStaticOrKinematicObject() && b->isStaticOrKinematicObject()) return false;
    const BodyCore *first = BodyBehind(*a), *second = BodyBehind(*b);
    return !(first && !first->owner.DetectCollisions()) && !(second && !second->owner.DetectCollisions());
}
