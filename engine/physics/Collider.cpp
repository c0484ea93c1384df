#include "engine/physics/Collider.h"
#include "engine/math/Matrix.h"
#include "engine/physics/BodyCore.h"
#include "engine/physics/ColliderCore.h"
#include "engine/physics/CollisionShapes.h"

Collider::Collider() = default;
Collider::~Collider() = default;
void Collider::Enabled() { core = std::make_unique<ColliderCore>(*this); }
void Collider::Disabled() { core.reset(); }

Ref<Body> Collider::AttachedBody() const
{
    if (core) return core->body ? &core->body->owner : nullptr;
    const Ref<Body> body = node->InParents<Body>();
    return body && body->IsEnabled() ? body : nullptr;
}

Box Collider::Bounds() const { return LocalBounds().Moved(node->LocalToWorld()); }
Vec3 Collider::ClosestPoint(Vec3 point) const { return Bounds().ClosestPoint(point); }

Box BoxCollider::LocalBounds() const { return Box::Around(centre, size); }
Ref<BoxCollider> AddBoxCollider(Ref<Node> node, Vec3 size, Vec3 centre)
{
    const Ref<BoxCollider> box = node->Add<BoxCollider>();
    box->size = size, box->centre = centre;
    return box;
}
Box SphereCollider::LocalBounds() const { return Box::Around(centre, Vec3::One() * (2 * radius)); }
Box CapsuleCollider::LocalBounds() const
{
    Vec3 size = Vec3::One() * (2 * radius);
    size[std::clamp(direction, 0, 2)] = std::max(height, 2 * radius);
    return Box::Around(centre, size);
}
Box MeshCollider::LocalBounds() const { return mesh ? mesh->Shapes()->bounds : Box(); }
