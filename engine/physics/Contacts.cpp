// Contacts: what the solver is told beforehand, what it did, and who hears of it.
#include "engine/core/Frame.h"
#include "engine/physics/Contact.h"
#include "engine/physics/PhysicsCore.h"

namespace {
constexpr btScalar fastestRecovery = 10;  // m/s: cars are written into walls in every step of a replay
constexpr uint32_t quietSteps = 3;        // without an impulse before a contact has ended

BodyCore* BodyBehind(const btCollisionObject& o)
{
    return o.getUserIndex() == tagBody ? static_cast<BodyCore*>(o.getUserPointer()) : nullptr;
}

ColliderCore* ColliderBehind(const btCollisionObject& o, int child)
{
    if (BodyCore* body = BodyBehind(o)) return child >= 0 && child < int(body->solids.size()) ? body->solids[child] : nullptr;
    return o.getUserIndex() == tagCollider ? static_cast<ColliderCore*>(o.getUserPointer()) : nullptr;
}

TouchKey KeyOf(const void* a, const void* b) { return a < b ? TouchKey{a, b} : TouchKey{b, a}; }
TouchKey KeyOf(const btPersistentManifold& m)
{
    return KeyOf(m.getBody0()->getUserPointer(), m.getBody1()->getUserPointer());
}

struct Pair { // colliders of one manifold
    ColliderCore *first, *second;
    explicit Pair(const btPersistentManifold& m)
        : first(ColliderBehind(*m.getBody0(), m.getContactPoint(0).m_index0)),
          second(ColliderBehind(*m.getBody1(), m.getContactPoint(0).m_index1))
    {
    }
    explicit operator bool() const { return first && second; }
};

float FrictionOf(const Collider& c) { return c.material ? c.material->friction : 0.6f; }
float BounceOf(const Collider& c) { return c.material ? c.material->bounce : 0.f; }
} // namespace

uint32_t CallbacksOf(const Node& node)
{
    uint32_t callbacks = 0;
    for (const Component* c : node.Components()) callbacks |= c->Class().callbacks;
    return callbacks;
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

void DynamicsWorld::solveConstraints(btContactSolverInfo& info)
{
    World::Get().BeforeSolver(info);
    btDiscreteDynamicsWorld::solveConstraints(info);
    World::Get().AfterSolver();
}

void World::BeforeSolver(const btContactSolverInfo& info)
{
    for (BodyCore* body : bodies) {
        body->velocityBefore = body->rigid.getLinearVelocity();
        body->spinBefore = body->rigid.getAngularVelocity();
        body->centreBefore = body->rigid.getWorldTransform().getOrigin();
    }
    const btScalar deepest = -fastestRecovery * info.m_timeStep / info.m_erp2;
    for (int i = 0; i < dispatcher.getNumManifolds(); ++i) {
        btPersistentManifold& m = *dispatcher.getManifoldByIndexInternal(i);
        if (m.getNumContacts() == 0) continue;
        const btCollisionObject &a = *m.getBody0(), &b = *m.getBody1();
        if (!a.isActive() && !b.isActive()) continue;
        // Bullet forgets pairs that may not touch any more, but their old points would go on pushing.
        const Pair pair(m);
        if (!pair || !dispatcher.needsCollision(&a, &b) || !PhysicsWorld::MayTouch(pair.first->owner, pair.second->owner)) {
            m.clearManifold();
            continue;
        }
        // Bullet meets a gap before it closes and would take only the part of the speed that is left over for this
        // step. The first touch waits until the shapes really meet, and then takes all of it.
        if (!touches.contains(KeyOf(m))) {
            btScalar nearest = 1;
            for (int p = 0; p < m.getNumContacts(); ++p) nearest = btMin(nearest, m.getContactPoint(p).getDistance());
            if (nearest > 0) {
                m.clearManifold();
                continue;
            }
            for (int p = 0; p < m.getNumContacts(); ++p) {
                btManifoldPoint& point = m.getContactPoint(p);
                point.setDistance(btMin(point.getDistance(), btScalar(0)));
            }
        }
        const Collider &first = pair.first->owner, &second = pair.second->owner;
        const float friction = (FrictionOf(first) + FrictionOf(second)) / 2;
        const float bounce = std::max(BounceOf(first), BounceOf(second));
        for (int p = 0; p < m.getNumContacts(); ++p) {
            btManifoldPoint& point = m.getContactPoint(p);
            point.setDistance(btMax(point.getDistance(), deepest));
            point.m_combinedFriction = friction;
            point.m_combinedRestitution = bounce;
        }
    }
}

void World::AfterSolver()
{
    reports.clear();
    reports.swap(endedEarly);
    for (int i = 0; i < dispatcher.getNumManifolds(); ++i) {
        const btPersistentManifold& m = *dispatcher.getManifoldByIndexInternal(i);
        btScalar pushed = 0;
        for (int p = 0; p < m.getNumContacts(); ++p) pushed += m.getContactPoint(p).m_appliedImpulse;
        const btCollisionObject &a = *m.getBody0(), &b = *m.getBody1();
        if (pushed <= 0 || (!a.isActive() && !b.isActive())) continue;
        const Pair pair(m);
        if (!pair) continue;
        AddToTouch(m, *pair.first, *pair.second);
    }
    EndTouches();
}

void World::AddToTouch(const btPersistentManifold& m, ColliderCore& first, ColliderCore& second)
{
    const auto [place, began] = touches.try_emplace(KeyOf(m));
    Touch& touch = place->second;
    if (began) {
        touch.body[0] = BodyBehind(*m.getBody0());
        touch.body[1] = BodyBehind(*m.getBody1());
        touch.fixed[0] = touch.body[0] ? nullptr : &first;
        touch.fixed[1] = touch.body[1] ? nullptr : &second;
        for (int side = 0; side < 2; ++side) ++(touch.body[side] ? touch.body[side]->touches : touch.fixed[side]->touches);
    }
    const bool swapped = (touch.body[0] ? static_cast<const void*>(touch.body[0]) : touch.fixed[0]) != m.getBody0()->getUserPointer();
    ColliderCore* colliders[2] = {swapped ? &second : &first, swapped ? &first : &second};
    if (touch.lastStep != step) {
        touch.lastStep = step;
        touch.strongest = 0;
        touch.report = -1;
        uint32_t listeners = 0;
        for (int side = 0; side < 2; ++side) {
            listeners |= CallbacksOf(*colliders[side]->owner.node);
            if (touch.body[side]) listeners |= CallbacksOf(*touch.body[side]->owner.node);
        }
        if (listeners & callsContacts) {
            touch.report = int(reports.size());
            ContactReport& report = reports.emplace_back();
            report.kind = began ? ReportKind::Began : ReportKind::Stayed;
            for (int side = 0; side < 2; ++side)
                if (touch.body[side]) report.bodies[side] = touch.body[side]->owner.node;
        }
    }

    const btScalar sign = swapped ? -1 : 1;
    for (int p = 0; p < m.getNumContacts(); ++p) {
        const btManifoldPoint& point = m.getContactPoint(p);
        const float strength = float(point.m_appliedImpulse);
        const bool strongest = strength > touch.strongest;
        if (strongest) {
            touch.strongest = strength;
            touch.colliders[0] = &colliders[0]->owner;
            touch.colliders[1] = &colliders[1]->owner;
        }
        if (touch.report < 0) continue;
        ContactReport& report = reports[touch.report];
        report.impulse += sign * (point.m_normalWorldOnB * point.m_appliedImpulse +
                                  point.m_lateralFrictionDir1 * point.m_appliedImpulseLateral1);
        if (point.m_appliedImpulseLateral2 != 0)
            report.impulse += sign * (point.m_lateralFrictionDir2 * point.m_appliedImpulseLateral2);
        if (strength <= 0) continue;
        report.Add({FromBullet(point.getPositionWorldOnB()), FromBullet(point.m_normalWorldOnB * sign)}, strength);
        if (!strongest) continue;
        btVector3 speed[2] = {{0, 0, 0}, {0, 0, 0}};
        for (int side = 0; side < 2; ++side)
            if (const BodyCore* body = touch.body[side])
                speed[side] = body->velocityBefore + body->spinBefore.cross(point.getPositionWorldOnB() - body->centreBefore);
        report.relativeVelocity = FromBullet(speed[0] - speed[1]);
    }
    if (touch.report >= 0) std::copy(touch.colliders, touch.colliders + 2, reports[touch.report].colliders);
}

void ContactReport::Add(const ContactPoint& point, float size) // strongest first
{
    int place = count;
    while (place > 0 && strength[place - 1] < size) --place;
    if (place == 8) return;
    if (count < 8) ++count;
    for (int i = count - 1; i > place; --i) points[i] = points[i - 1], strength[i] = strength[i - 1];
    points[place] = point;
    strength[place] = size;
}

void World::EndTouches()
{
    for (auto place = touches.begin(); place != touches.end();) {
        Touch& touch = place->second;
        const auto sleeps = [](const BodyCore* b) { return !b || !b->inWorld || !b->rigid.isActive(); };
        if (touch.lastStep != step && sleeps(touch.body[0]) && sleeps(touch.body[1])) ++touch.lastStep; // time stands still
        if (step - touch.lastStep < quietSteps) {
            ++place;
            continue;
        }
        if (!Ignored(touch.colliders[0], touch.colliders[1])) ReportEnd(touch, reports);
        Uncount(touch);
        place = touches.erase(place);
    }
}

void World::Uncount(const Touch& touch)
{
    for (int side = 0; side < 2; ++side) --(touch.body[side] ? touch.body[side]->touches : touch.fixed[side]->touches);
}

void World::ReportEnd(const Touch& touch, std::vector<ContactReport>& list, int goneSide)
{
    ContactReport& report = list.emplace_back();
    report.kind = ReportKind::Ended;
    for (int side = 0; side < 2; ++side)
        if (side != goneSide) {
            if (touch.body[side]) report.bodies[side] = touch.body[side]->owner.node;
            report.colliders[side] = touch.colliders[side];
        }
}

static bool Involves(const Touch& t, const void* core)
{
    return t.body[0] == core || t.body[1] == core || t.fixed[0] == core || t.fixed[1] == core;
}

void World::WakeTouching(const void* core)
{
    for (auto& [key, touch] : touches)
        if (Involves(touch, core))
            for (BodyCore* body : touch.body)
                if (body && body != core) body->Wake();
}

void World::LoseTouches(const void* core)
{
    for (auto place = touches.begin(); place != touches.end();) {
        const Touch& touch = place->second;
        if (!Involves(touch, core)) {
            ++place;
            continue;
        }
        ReportEnd(touch, endedEarly, touch.body[0] == core || touch.fixed[0] == core ? 0 : 1);
        Uncount(touch);
        place = touches.erase(place);
    }
}

// ---- reports ----

namespace {
std::vector<Component*> listeners; // dead ones keep their memory until the frame's end

template<class F> void TellNode(Ref<Node> node, uint32_t bit, const char* name, F&& call)
{
    if (!node || !node->ActiveInTree()) return;
    listeners.clear();
    for (Component* c : node->Components())
        if (c->Class().callbacks & bit) listeners.push_back(c);
    for (Component* c : listeners) {
        if (!c->Alive() || !c->HasCreated() || !c->node->ActiveInTree()) continue; // a handler did that
        try {
            call(*c);
        } catch (...) { ReportException(c, name); }
    }
}

void TellSide(const ContactReport& report, int side)
{
    ContactPoint points[8];
    for (int i = 0; i < report.count; ++i)
        points[i] = {report.points[i].point, side ? -report.points[i].normal : report.points[i].normal};
    const Vec3 impulse = FromBullet(report.impulse);
    Contact contact{.points = {points, report.count},
                    .impulse = side ? -impulse : impulse,
                    .relativeVelocity = side ? -report.relativeVelocity : report.relativeVelocity,
                    .other = report.colliders[1 - side],
                    .own = report.colliders[side]};
    const auto tell = [&](Ref<Node> node) {
        if (report.kind == ReportKind::Began)
            TellNode(node, callsContactBegan, "ContactBegan", [&](Component& c) { c.ContactBegan(contact); });
        else if (report.kind == ReportKind::Stayed)
            TellNode(node, callsContactStayed, "ContactStayed", [&](Component& c) { c.ContactStayed(contact); });
        else TellNode(node, callsContactEnded, "ContactEnded", [&](Component& c) { c.ContactEnded(contact); });
    };
    const Ref<Node> own = report.colliders[side] ? Ref<Node>(report.colliders[side]->node) : Ref<Node>();
    tell(report.bodies[side]);
    if (!(own == report.bodies[side])) tell(own);
}

void TellSide(const TriggerReport& report, int side)
{
    if (!report.colliders[side]) return;
    const Ref<Collider> other = report.colliders[1 - side];
    const auto tell = [&](Ref<Node> node) {
        if (report.callback == callsTriggerEntered)
            TellNode(node, callsTriggerEntered, "TriggerEntered", [&](Component& c) { c.TriggerEntered(other); });
        else if (report.callback == callsTriggerStayed)
            TellNode(node, callsTriggerStayed, "TriggerStayed", [&](Component& c) { c.TriggerStayed(other); });
        else TellNode(node, callsTriggerLeft, "TriggerLeft", [&](Component& c) { c.TriggerLeft(other); });
    };
    const Ref<Node> own = report.colliders[side]->node;
    const Ref<Body> body = report.colliders[side]->AttachedBody();
    const Ref<Node> bodyNode = body ? Ref<Node>(body->node) : Ref<Node>();
    tell(own);
    if (!(bodyNode == own)) tell(bodyNode);
}
} // namespace

// From copies: a handler may do anything, and what it takes away is reported in the next step.
void World::Deliver()
{
    delivering.swap(reports);
    triggersDelivering.swap(triggerReports);
    for (const ContactReport& report : delivering)
        for (int side = 0; side < 2; ++side) TellSide(report, side);
    for (const TriggerReport& report : triggersDelivering)
        for (int side = 0; side < 2; ++side) TellSide(report, side);
    delivering.clear();
    triggersDelivering.clear();
}
