#include "engine/physics/Queries.h"
#include "engine/physics/ShapeTests.h"

namespace {
constexpr float farthest = 100000; // m; callers may ask without a limit

struct Filter {
    LayerMask layers;
    Triggers triggers;
    bool Allows(const ColliderCore& c) const
    {
        return (!c.isTrigger || triggers == Triggers::Include) && LayerBit(c.owner.node->layer) & layers &&
               c.owner.IsActiveAndEnabled();
    }
};

template<class F> void EachCollider(const btBroadphaseProxy& proxy, F&& visit)
{
    const auto* object = static_cast<const btCollisionObject*>(proxy.m_clientObject);
    if (object->getUserIndex() == tagCollider) visit(*static_cast<ColliderCore*>(object->getUserPointer()));
    else if (object->getUserIndex() == tagBody)
        for (ColliderCore* c : static_cast<BodyCore*>(object->getUserPointer())->solids) visit(*c);
}

// A way against boxes. Most ways are short, so the box around the whole way turns most boxes away.
struct Passage {
    btVector3 from, perWay, around;
    btDbvtVolume whole;

    Passage(const btVector3& start, const btVector3& end, btScalar radius) : from(start), around(radius, radius, radius)
    {
        for (int axis = 0; axis < 3; ++axis)
            perWay[axis] = end[axis] == start[axis] ? btScalar(BT_LARGE_FLOAT) : 1 / (end[axis] - start[axis]);
        const btVector3 ends[] = {start, end};
        whole = btDbvtVolume::FromPoints(ends, 2);
        whole.Expand(around);
    }
    bool Crosses(const btDbvtVolume& box) const
    {
        const btVector3 a = (box.Mins() - around - from) * perWay, b = (box.Maxs() + around - from) * perWay;
        btScalar enter = 0, leave = 1;
        for (int axis = 0; axis < 3; ++axis)
            enter = std::max(enter, std::min(a[axis], b[axis])), leave = std::min(leave, std::max(a[axis], b[axis]));
        return enter <= leave;
    }
    // Visits the colliders whose boxes lie on the way.
    template<class F> void Walk(const btDbvtNode* node, F& visit) const
    {
        for (; node && Intersect(whole, node->volume) && Crosses(node->volume); node = node->childs[0]) {
            if (node->isleaf()) return EachCollider(*static_cast<const btDbvtProxy*>(node->data), visit);
            Walk(node->childs[1], visit);
        }
    }
};

template<class F> void WalkAlong(const btVector3& from, const btVector3& to, btScalar radius, F&& visit)
{
    const Passage passage(from, to, radius + 1e-6); // a way along a face of a box meets it
    for (const btDbvt& tree : World::Get().broadphase.m_sets) passage.Walk(tree.m_root, visit);
}

template<class F> void WalkIn(const btVector3& low, const btVector3& high, F&& visit)
{
    struct Walk : btBroadphaseAabbCallback {
        F& visit;
        explicit Walk(F& v) : visit(v) {}
        bool process(const btBroadphaseProxy* proxy) override
        {
            EachCollider(*proxy, visit);
            return true;
        }
    } walk(visit);
    World::Get().broadphase.aabbTest(low, high, walk);
}

bool Way(Vec3 from, Vec3 direction, float length, btVector3& start, btVector3& end)
{
    const btVector3 d = ToBullet(direction);
    if (!IsFinite(from) || !IsFinite(direction) || !(d.length2() > 0) || !(length > 0)) return false;
    start = ToBullet(from);
    end = start + d.normalized() * std::min(length, farthest);
    return true;
}

RayHit Result(const ShapeHit& hit, btScalar length, const ColliderCore& c)
{
    return {FromBullet(hit.point), FromBullet(hit.normal), float(hit.fraction * length), &c.owner};
}

// Nearest first; a full buffer loses the farthest.
struct Sorted {
    std::span<RayHit> hits;
    size_t count = 0;
    void Add(const RayHit& hit)
    {
        size_t place = count;
        while (place > 0 && hits[place - 1].distance > hit.distance) --place;
        if (place == hits.size()) return;
        if (count < hits.size()) ++count;
        for (size_t i = count - 1; i > place; --i) hits[i] = hits[i - 1];
        hits[place] = hit;
    }
};
} // namespace

bool RayFirst(Vec3 from, Vec3 direction, float length, RayHit& result, LayerMask layers, Triggers triggers)
{
    btVector3 start, end;
    if (!Way(from, direction, length, start, end)) return false;
    const Filter filter{layers, triggers};
    ShapeHit nearest;
    const ColliderCore* found = nullptr;
    WalkAlong(start, end, 0, [&](ColliderCore& c) {
        if (filter.Allows(c) && RayHits(c, start, end, nearest)) found = &c;
    });
    if (found) result = Result(nearest, (end - start).length(), *found);
    return found;
}

int RayAll(Vec3 from, Vec3 direction, float length, std::span<RayHit> hits, LayerMask layers, Triggers triggers)
{
    btVector3 start, end;
    if (!Way(from, direction, length, start, end)) return 0;
    const Filter filter{layers, triggers};
    Sorted sorted{hits};
    WalkAlong(start, end, 0, [&](ColliderCore& c) {
        ShapeHit hit;
        if (filter.Allows(c) && RayHits(c, start, end, hit)) sorted.Add(Result(hit, (end - start).length(), c));
    });
    return int(sorted.count);
}

int SphereAll(Vec3 from, float radius, Vec3 direction, float length, std::span<RayHit> hits, LayerMask layers,
              Triggers triggers)
{
    btVector3 start, end;
    if (!Way(from, direction, length, start, end) || !(radius >= 0) || !std::isfinite(radius)) return 0;
    const Filter filter{layers, triggers};
    Sorted sorted{hits};
    WalkAlong(start, end, radius, [&](ColliderCore& c) {
        ShapeHit hit;
        if (filter.Allows(c) && SphereHits(c, radius, start, end, hit))
            sorted.Add(Result(hit, (end - start).length(), c));
    });
    return int(sorted.count);
}

int InSphere(Vec3 centre, float radius, std::span<Ref<Collider>> found, LayerMask layers, Triggers triggers)
{
    if (!IsFinite(centre) || !(radius >= 0) || !std::isfinite(radius)) return 0;
    const btVector3 middle = ToBullet(centre);
    const Filter filter{layers, triggers};
    size_t count = 0;
    const btVector3 around(radius, radius, radius);
    WalkIn(middle - around, middle + around, [&](ColliderCore& c) {
        if (count < found.size() && filter.Allows(c) && DistanceTo(c, middle, radius + 1) <= radius)
            found[count++] = &c.owner;
    });
    return int(count);
}

bool AnyInSphere(Vec3 centre, float radius, LayerMask layers, Triggers triggers)
{
    Ref<Collider> one;
    return InSphere(centre, radius, {&one, 1}, layers, triggers) > 0;
}

void PhysicsWorld::CollidersIn(const btVector3& low, const btVector3& high, const Body& except,
                               std::vector<ColliderCore*>& list)
{
    list.clear();
    WalkIn(low, high, [&](ColliderCore& c) {
        if (!c.isTrigger && (!c.body || &c.body->owner != &except)) list.push_back(&c);
    });
}

bool PhysicsWorld::Cast(ColliderRay& ray)
{
    if (!Finite(ray.from) || !Finite(ray.to) || (ray.to - ray.from).fuzzyZero()) return false;
    ShapeHit nearest;
    ray.collider = nullptr;
    const auto test = [&](ColliderCore& c) {
        ShapeHit hit = nearest;
        if (c.isTrigger || !c.owner.IsActiveAndEnabled() || !RayHits(c, ray.from, ray.to, hit)) return;
        if (ray.accept && !ray.accept(c.owner, ray.context)) return;
        nearest = hit;
        ray.collider = &c.owner;
    };
    if (ray.among)
        for (ColliderCore* c : *ray.among) test(*c);
    else
        WalkAlong(ray.from, ray.to, 0, test);
    if (!ray.collider) return false;
    ray.point = nearest.point;
    ray.normal = nearest.normal;
    ray.distance = nearest.fraction * (ray.to - ray.from).length();
    return true;
}
