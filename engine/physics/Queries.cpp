#include "engine/physics/Queries.h"
#include "engine/physics/ColliderSearch.h"
#include "engine/physics/contacts/ShapeDistance.h"
#include "engine/physics/contacts/SphereCast.h"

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
