#pragma once
// Rays, sphere casts and overlaps. One hit for each collider, nearest first; a full buffer keeps the nearest ones.
// Never hit: wheels, switched-off colliders, shapes that contain the start, back faces of triangle meshes.
// Moved and new colliders are seen after SyncTransforms() or at the next step. Nothing is allocated.
#include "engine/math/Vec.h"
#include "engine/physics/Layers.h"
#include <span>

class Collider;

struct RayHit {
    Vec3 point, normal;
    float distance = 0; // m from the start
    Ref<Collider> collider;
};
enum class Triggers { Include, Ignore };
inline constexpr LayerMask defaultLayers = ~(1u << 2); // all but "Ignore Raycast"

bool RayFirst(Vec3 from, Vec3 direction, float length, RayHit&, LayerMask = defaultLayers,
              Triggers = Triggers::Include);
int RayAll(Vec3 from, Vec3 direction, float length, std::span<RayHit>, LayerMask = defaultLayers,
           Triggers = Triggers::Include);

// A cast that starts in contact reports that collider with distance 0, point = from, normal = -direction.
int SphereAll(Vec3 from, float radius, Vec3 direction, float length, std::span<RayHit>, LayerMask = defaultLayers,
              Triggers = Triggers::Include);
int InSphere(Vec3 centre, float radius, std::span<Ref<Collider>>, LayerMask = defaultLayers,
             Triggers = Triggers::Include);
bool AnyInSphere(Vec3 centre, float radius, LayerMask = defaultLayers, Triggers = Triggers::Include);
