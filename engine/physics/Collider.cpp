#include "engine/physics/Collider.h"
#include "engine/core/Log.h"
#include "engine/math/Matrix.h"
#include "engine/physics/PhysicsCore.h"
#include <BulletCollision/CollisionShapes/btConvexPolyhedron.h>
#include <BulletCollision/CollisionShapes/btShapeHull.h>

namespace {
constexpr btScalar skin = 0.001;        // m, Bullet's margin; its default makes every hull 4 cm bigger
constexpr btScalar thinnest = 0.0005;   // m, half an edge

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

btCollisionShape* HullOf(const std::vector<btVector3>& points, const btVector3& scale)
{
    auto* hull = new btConvexHullShape;
    for (const btVector3& p : points) hull->addPoint(p * scale, false);
    hull->recalcLocalAabb();
    hull->setMargin(skin);
    hull->initializePolyhedralFeatures();
    return hull;
}
} // namespace

// ---- meshes ----

CollisionMesh::CollisionMesh() = default;
CollisionMesh::~CollisionMesh() = default;

void CollisionMesh::Changed()
{
    shapes.reset();
    for (const BuiltFields& f : World::Get().watched)
        if (auto* user = dynamic_cast<MeshCollider*>(&f.core->owner); user && user->mesh.Pointer() == this)
            World::Get().MarkDirty(*f.core);
}

const std::shared_ptr<CollisionShapes>& CollisionMesh::Shapes()
{
    if (shapes) return shapes;
    shapes = std::make_shared<CollisionShapes>();
    bool sound = vertices.size() >= 3 && indices.size() >= 3 && indices.size() % 3 == 0;
    for (uint32_t i : indices) sound = sound && i < vertices.size();
    for (Vec3 v : vertices) {
        sound = sound && IsFinite(v);
        shapes->bounds.Include(v);
    }
    if (!sound) {
        if (!vertices.empty())
            Notice("CollisionMesh \"" + name + "\" has broken vertices or indices: nothing touches it");
        return shapes;
    }
    btIndexedMesh part;
    part.m_numTriangles = int(indices.size() / 3);
    part.m_triangleIndexBase = reinterpret_cast<const unsigned char*>(indices.data());
    part.m_triangleIndexStride = 3 * sizeof(uint32_t);
    part.m_numVertices = int(vertices.size());
    part.m_vertexBase = reinterpret_cast<const unsigned char*>(vertices.data());
    part.m_vertexStride = sizeof(Vec3);
    part.m_vertexType = PHY_FLOAT;
    shapes->triangles = std::make_unique<btTriangleIndexVertexArray>();
    shapes->triangles->addIndexedMesh(part, PHY_INTEGER);
    return shapes;
}

static btBvhTriangleMeshShape* SurfaceOf(CollisionShapes& shapes)
{
    if (!shapes.surface && shapes.triangles) {
        shapes.surface = std::make_unique<btBvhTriangleMeshShape>(shapes.triangles.get(), true);
        shapes.surface->setMargin(skin);
    }
    return shapes.surface.get();
}

static const std::vector<btVector3>& HullPointsOf(CollisionShapes& shapes, const std::vector<Vec3>& vertices)
{
    if (shapes.hull.empty() && shapes.triangles) {
        btConvexHullShape all;
        for (Vec3 v : vertices) all.addPoint(ToBullet(v), false);
        all.recalcLocalAabb();
        all.setMargin(0);
        btShapeHull few(&all);
        if (vertices.size() > 42 && few.buildHull(0))
            shapes.hull.assign(few.getVertexPointer(), few.getVertexPointer() + few.numVertices());
        else for (Vec3 v : vertices) shapes.hull.push_back(ToBullet(v));
    }
    return shapes.hull;
}

// ---- the component ----

Collider::Collider() = default;
Collider::~Collider() = default;
void Collider::Enabled() { core = std::make_unique<ColliderCore>(*this); }
void Collider::Disabled() { core.reset(); }

Ref<Body> Collider::AttachedBody() const
{
    if (core) return core->body ? &core->body->owner : nullptr;
    return node->InParents<Body>();
}

Box Collider::Bounds() const { return LocalBounds().Moved(node->LocalToWorld()); }
Vec3 Collider::ClosestPoint(Vec3 point) const { return Bounds().ClosestPoint(point); }

Box BoxCollider::LocalBounds() const { return Box::Around(centre, size); }
Box SphereCollider::LocalBounds() const { return Box::Around(centre, Vec3::One() * (2 * radius)); }
Box CapsuleCollider::LocalBounds() const
{
    Vec3 size = Vec3::One() * (2 * radius);
    size[std::clamp(direction, 0, 2)] = std::max(height, 2 * radius);
    return Box::Around(centre, size);
}
Box MeshCollider::LocalBounds() const { return mesh ? mesh->Shapes()->bounds : Box(); }

// ---- in the world ----

static uint32_t visits = 0;

ColliderCore::ColliderCore(Collider& c) : owner(c), visit(++visits)
{
    World& world = World::Get();
    world.Use(*c.node).colliders.push_back(this);
    const auto watch = [&](auto& first, const auto& last, int floats) {
        auto* fields = reinterpret_cast<char*>(&first);
        watched = int(world.watched.size());
        world.watched.push_back({this, &c, fields});
        world.watched.back().bytes = uint8_t(reinterpret_cast<const char*>(&last + 1) - fields);
        world.watched.back().numbers = uint8_t(floats);
        world.MarkDirty(*this);
    };
    if (auto* box = dynamic_cast<BoxCollider*>(&c)) watch(box->centre, box->size, 6);
    else if (auto* sphere = dynamic_cast<SphereCollider*>(&c)) watch(sphere->centre, sphere->radius, 4);
    else if (auto* capsule = dynamic_cast<CapsuleCollider*>(&c)) watch(capsule->centre, capsule->direction, 5);
    else if (auto* mesh = dynamic_cast<MeshCollider*>(&c)) watch(mesh->mesh, mesh->convex, 0);
    FindBody();
}

ColliderCore::~ColliderCore()
{
    World& world = World::Get();
    Remove();
    if (body) Detach();
    if (watched >= 0) {
        world.Rouse(*this);
        world.SwapWatched(size_t(watched), world.watched.size() - 1);
        world.watched.pop_back();
    }
    if (dirtyAt >= 0) world.dirty[dirtyAt] = nullptr;
    world.Forget(*owner.node, nullptr, this);
}

void ColliderCore::Detach()
{
    std::erase(body->colliders, this);
    if (owner.IsWheel()) --body->wheels;
    body->massDirty = true;
    body = nullptr;
}

void ColliderCore::FindBody()
{
    World& world = World::Get();
    BodyCore* found = nullptr;
    for (const Node* n = owner.node; n && !found; n = n->Parent().Pointer())
        if (auto use = world.nodes.find(n); use != world.nodes.end()) found = use->second.body;
    if (found == body) return;
    Remove();
    if (body) Detach();
    body = found;
    if (found) {
        found->colliders.push_back(this);
        if (owner.IsWheel()) ++found->wheels, found->Wake();
        found->massDirty = true;
    }
    if (watched >= 0) world.MarkDirty(*this);
}

btTransform PoseOn(const Node& node, const Node& top, btVector3& scale)
{
    if (&node == &top) {
        scale = ToBullet(top.Scale());
        return btTransform::getIdentity();
    }
    btTransform pose = PoseOn(*node.Parent().Pointer(), top, scale);
    const btVector3 offset = scale * ToBullet(node.LocalPosition());
    scale *= ToBullet(node.LocalScale());
    return pose * btTransform(ToBullet(node.LocalRotation()).normalized(), offset);
}

btTransform ColliderCore::MeasureLocal(btVector3& scale) const
{
    if (body) return PoseOn(*owner.node, *body->owner.node, scale);
    scale = ToBullet(owner.node->Scale());
    return btTransform(ToBullet(owner.node->Rotation()).normalized(), ToBullet(owner.node->Position()));
}

// After its node was written: the same shape in another place.
void ColliderCore::Moved()
{
    if (dirtyAt >= 0 || !shape) return;
    btVector3 newScale;
    const btTransform place = MeasureLocal(newScale) * centre;
    if (FromBullet(newScale).x != scale.x || FromBullet(newScale).y != scale.y || FromBullet(newScale).z != scale.z) {
        World::Get().MarkDirty(*this);
        return;
    }
    if (place == local) return;
    local = place;
    if (object) {
        if (!body) World::Get().WakeTouching(this);
        PlaceObject();
    } else body->SolidMoved(*this);
    if (body) body->massDirty = true;
}

btTransform ColliderCore::WorldPose() const
{
    if (object) return object->getWorldTransform();
    return body ? body->NodeFrame() * local : local;
}

void ColliderCore::PlaceObject()
{
    const btTransform place = body ? body->NodeFrame() * local : local;
    object->setWorldTransform(place);
    object->setInterpolationWorldTransform(place);
    World::Get().bullet.updateSingleAabb(object);
}

// Sets kind, half and centre, and makes Bullet's shape.
btCollisionShape* ColliderCore::MakeShape(const btVector3& s, bool solidOnBody)
{
    kind = ShapeKind::None;
    centre.setIdentity();
    btCollisionShape* made = nullptr;
    const btVector3 size = s.absolute();
    if (auto* box = dynamic_cast<BoxCollider*>(&owner)) {
        half = Absolute(box->size) * size / 2;
        centre.setOrigin(ToBullet(box->centre) * s);
        if (!Finite(half) || !Finite(centre.getOrigin())) return nullptr;
        half.setMax(btVector3(thinnest, thinnest, thinnest));
        kind = ShapeKind::Box;
        btPolyhedralConvexShape* shape;
        if (solidOnBody) {
            auto* hull = new btConvexHullShape;
            for (int i = 0; i < 8; ++i)
                hull->addPoint(
                    btVector3(i & 1 ? half.x() : -half.x(), i & 2 ? half.y() : -half.y(), i & 4 ? half.z() : -half.z()),
                    false);
            hull->recalcLocalAabb();
            shape = hull;
        } else shape = new btBoxShape(half);
        shape->setMargin(std::min(skin, half[half.minAxis()] / 2));
        if (!isTrigger) AddBoxFeatures(*shape, half);
        made = shape;
    } else if (auto* sphere = dynamic_cast<SphereCollider*>(&owner)) {
        half = btVector3(std::fabs(sphere->radius) * size[size.maxAxis()], 0, 0);
        centre.setOrigin(ToBullet(sphere->centre) * s);
        if (!Finite(half) || !Finite(centre.getOrigin())) return nullptr;
        half.setX(std::max(half.x(), thinnest));
        kind = ShapeKind::Sphere;
        made = new btSphereShape(half.x());
    } else if (auto* capsule = dynamic_cast<CapsuleCollider*>(&owner)) {
        const int axis = std::clamp(capsule->direction, 0, 2);
        const btScalar radius = std::fabs(capsule->radius) * std::max(size[(axis + 1) % 3], size[(axis + 2) % 3]);
        half = btVector3(std::max(radius, thinnest), std::max(std::fabs(capsule->height) * size[axis] / 2 - radius, 0.),
                         0);
        centre.setOrigin(ToBullet(capsule->centre) * s);
        if (!Finite(half) || !Finite(centre.getOrigin())) return nullptr;
        // The shape's own axis is y; the turn is part of its place.
        if (axis != 1)
            centre.setRotation(btQuaternion(axis == 0 ? btVector3(0, 0, 1) : btVector3(1, 0, 0), SIMD_HALF_PI));
        kind = ShapeKind::Capsule;
        made = new btCapsuleShape(half.x(), 2 * half.y());
    } else if (auto* user = dynamic_cast<MeshCollider*>(&owner)) {
        if (!user->mesh) return nullptr;
        meshShapes = user->mesh->Shapes();
        if (!meshShapes->triangles || !Finite(s)) return nullptr;
        if (user->convex || solidOnBody || isTrigger || body) {
            kind = ShapeKind::Hull;
            made = HullOf(HullPointsOf(*meshShapes, user->mesh->vertices), s);
        } else {
            kind = ShapeKind::Surface;
            auto* scaled = new btScaledBvhTriangleMeshShape(SurfaceOf(*meshShapes), s);
            scaled->setMargin(skin);
            made = scaled;
        }
    }
    if (made) made->setUserPointer(this);
    return made;
}

void ColliderCore::AcceptFields()
{
    constexpr uint32_t stepsToRest = 50;
    World& world = World::Get();
    world.Rouse(*this);
    BuiltFields& f = world.watched[watched];
    f.restsAt = body || owner.trigger ? 0 : world.step + stepsToRest;
    const auto* written = reinterpret_cast<const float*>(f.fields);
    const bool sound = std::all_of(written, written + f.numbers, [](float number) { return std::isfinite(number); });
    if (!sound && wasBuilt) {
        std::memcpy(f.fields, f.built, f.bytes);
        if (!refused) Notice("Collider of \"" + owner.node->name + "\": refused a size or place that is not finite");
    }
    refused = !sound; // a stream of bad values is told once
    wasBuilt = wasBuilt || sound;
    f.Take();
}

void ColliderCore::Build()
{
    AcceptFields();
    if (body) body->massDirty = true;
    if (isTrigger != owner.trigger) Remove(), inside.clear(), visit = ++visits;
    isTrigger = owner.trigger;

    btVector3 s;
    const btTransform place = MeasureLocal(s);
    scale = FromBullet(s);
    const bool solidOnBody = body && !isTrigger && !body->carrier;
    btCollisionShape* before = shape;
    btCollisionShape* made = MakeShape(s, solidOnBody);
    if (!made) {
        if (!owner.LocalBounds().IsEmpty()) Notice("\"" + owner.node->name + "\" has a collider without a sound shape");
        Remove();
        return;
    }
    local = place * centre;

    if (object && object->getBroadphaseHandle()->m_collisionFilterGroup == Group()) { // a new size: the object stays
        if (!isTrigger)
            World::Get().bullet.getPairCache()->cleanProxyFromPairs(object->getBroadphaseHandle(),
                                                                    &World::Get().dispatcher);
        object->setCollisionShape(made);
        shape = made;
        delete before;
        if (!body) World::Get().WakeTouching(this);
        PlaceObject();
        return;
    }
    Remove();
    shape = made;
    if (solidOnBody) body->AddSolid(*this);
    else AddObject();
}

int ColliderCore::Group() const
{
    if (isTrigger) return body ? groupBodyTrigger : groupStaticTrigger;
    return body ? groupCarried : groupStatic;
}

// Static things stay out of Bullet's list of objects: it walks that list several times a step.
void ColliderCore::AddObject()
{
    constexpr int solids = groupBody | groupStatic | groupCarried;
    const int group = Group();
    const int mask = group == groupStatic          ? groupBody | groupBodyTrigger
                     : group == groupCarried       ? groupBodyTrigger | groupStaticTrigger
                     : group == groupStaticTrigger ? groupBody | groupBodyTrigger | groupCarried
                                                   : solids | groupBodyTrigger | groupStaticTrigger;
    World& world = World::Get();
    object = isTrigger ? new btGhostObject : new btCollisionObject;
    object->setCollisionShape(shape);
    object->setUserPointer(this);
    object->setUserIndex(tagCollider);
    object->setCollisionFlags(btCollisionObject::CF_STATIC_OBJECT |
                              (group == groupStatic ? 0 : btCollisionObject::CF_NO_CONTACT_RESPONSE));
    object->forceActivationState(ISLAND_SLEEPING);
    const btTransform place = body ? body->NodeFrame() * local : local;
    object->setWorldTransform(place);
    object->setInterpolationWorldTransform(place);
    btVector3 low, high;
    shape->getAabb(place, low, high);
    object->setBroadphaseHandle(
        world.broadphase.createProxy(low, high, shape->getShapeType(), object, group, mask, &world.dispatcher));
    if (isTrigger) world.triggers.push_back(this);
}

void ColliderCore::Remove()
{
    if (!shape) return;
    World& world = World::Get();
    if (object) {
        if (touches) world.WakeTouching(this), world.LoseTouches(this);
        if (isTrigger) std::erase(world.triggers, this);
        btBroadphaseProxy* proxy = object->getBroadphaseHandle();
        world.bullet.getPairCache()->cleanProxyFromPairs(proxy, &world.dispatcher);
        world.broadphase.destroyProxy(proxy, &world.dispatcher);
        delete object;
        object = nullptr;
    } else if (body) body->RemoveSolid(*this);
    delete shape;
    shape = nullptr;
}
