// Contacts: what the solver is told beforehand, what it did, and who hears of it.
#include "engine/core/Frame.h"
#include "engine/physics/Contact.h"
#include "engine/physics/RoundContacts.h"
#include "engine/physics/ShapeTests.h"

namespace {
constexpr btScalar fastestRecovery = 10;  // m/s, of old penetration
constexpr uint32_t quietSteps = 3;        // without an impulse, and apart, before a contact has ended
constexpr btScalar apart = 0.005;         // m
constexpr btScalar unseen = 0.002;        // m of penetration that stay: pushing them out would keep stacks swaying
constexpr btScalar hardlyApart = 0.0001;  // m: still counts as touching, or contacts would flicker
constexpr btScalar slowWay = 0.02;        // m in one step: slower approaches need no care
constexpr btScalar slowSliding = 0.1;     // m/s
constexpr btScalar rollingResistance = 0.02; // share of the weight, of a ball on a road

BodyCore* BodyBehind(const btCollisionObject& o)
{
    return o.getUserIndex() == tagBody ? static_cast<BodyCore*>(o.getUserPointer()) : nullptr;
}

ColliderCore* ColliderBehind(const btCollisionObject& o, int child)
{
    if (BodyCore* body = BodyBehind(o))
        return child >= 0 && child < int(body->solids.size()) ? body->solids[child] : nullptr;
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

btVector3 VelocityBefore(const BodyCore* body, const btVector3& point)
{
    return body ? body->velocityBefore + body->spinBefore.cross(point - body->centreBefore) : btVector3(0, 0, 0);
}

btVector3 Closing(const btPersistentManifold& m, const btVector3& point) // the speed of one body seen from the other
{
    return VelocityBefore(BodyBehind(*m.getBody0()), point) - VelocityBefore(BodyBehind(*m.getBody1()), point);
}

btScalar FastestClosing(const btPersistentManifold& m)
{
    btScalar fastest = 0;
    for (int p = 0; p < m.getNumContacts(); ++p) {
        const btManifoldPoint& point = m.getContactPoint(p);
        fastest = btMax(fastest, -Closing(m, point.getPositionWorldOnB()).dot(point.m_normalWorldOnB));
    }
    return fastest;
}

btScalar Deepest(const btPersistentManifold& m)
{
    btScalar deepest = 1;
    for (int p = 0; p < m.getNumContacts(); ++p) deepest = btMin(deepest, m.getContactPoint(p).getDistance());
    return deepest;
}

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

void PreparePoints(btPersistentManifold& m, const ColliderCore& first,
                   const ColliderCore& second) // Bullet knows only one material for each object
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
    firstTouches.clear();
    for (int i = 0; i < dispatcher.getNumManifolds(); ++i) {
        btPersistentManifold& m = *dispatcher.getManifoldByIndexInternal(i);
        if (m.getNumContacts() == 0) continue;
        const btCollisionObject &a = *m.getBody0(), &b = *m.getBody1();
        if (!a.isActive() && !b.isActive()) continue;
        // Bullet forgets pairs that may not touch any more, but their old points would go on pushing.
        const Pair pair(m);
        if (!pair || !dispatcher.needsCollision(&a, &b) ||
            !PhysicsWorld::MayTouch(pair.first->owner, pair.second->owner)) {
            m.clearManifold();
            continue;
        }
        const btScalar nearest = Deepest(m);
        const bool touching = touches.contains(KeyOf(m));
        if (!touching && nearest > 0) { // see MakeFirstTouches
            m.clearManifold();
            continue;
        }
        for (int p = 0; p < m.getNumContacts(); ++p) { // cars are written into walls in every step of a replay
            btManifoldPoint& point = m.getContactPoint(p);
            btScalar distance = point.getDistance();
            if (distance < hardlyApart) distance = btMin(distance + unseen, btScalar(0));
            point.setDistance(btMax(distance, deepest));
        }
        if (!touching || (nearest < 0 && FastestClosing(m) * info.m_timeStep > slowWay))
            firstTouches.push_back({&m, pair.first, pair.second});
        else PreparePoints(m, *pair.first, *pair.second);
    }
    if (!firstTouches.empty()) MakeFirstTouches(info);

    // Bullet's contacts count on added forces but not on added torques: a plank under a wheel would slide away.
    for (BodyCore* body : bodies) {
        btRigidBody& rigid = body->rigid;
        const btVector3 torque = rigid.getTotalTorque(), force = rigid.getTotalForce();
        if (torque.isZero() || !rigid.isActive()) continue;
        rigid.setAngularVelocity(rigid.getAngularVelocity() +
                                 rigid.getInvInertiaTensorWorld() * torque * info.m_timeStep);
        rigid.clearForces();
        rigid.applyCentralForce(force);
    }
}

// Bullet meets a gap before it closes, and would take only the part of the speed that is left over for this step. So
// the first touch waits until the shapes really meet, and then takes all of it. By then a fast car lies deeper in its
// obstacle than it is high, and Bullet's shortest way out may lead upward: the way it came tells which sides met, and
// it is put back to where they did.
void World::MakeFirstTouches(const btContactSolverInfo& info)
{
    constexpr btScalar together = 0.02; // m
    for (FirstTouch& t : firstTouches) {
        btPersistentManifold& m = *t.manifold;
        t.way = Closing(m, m.getContactPoint(0).getPositionWorldOnB()) * info.m_timeStep;
        t.found = t.way.length() > slowWay && FindMeeting(*t.first, *t.second, t.way, t.meeting);
    }
    for (FirstTouch& t : firstTouches) // of several parts of a car, those that met first take the hit
        for (const FirstTouch& other : firstTouches)
            if (t.found && other.found && KeyOf(*other.manifold) == KeyOf(*t.manifold) &&
                other.meeting.back > t.meeting.back + together)
                t.late = true;

    for (BodyCore* body : bodies) body->putBack.setZero();
    for (FirstTouch& t : firstTouches) {
        btPersistentManifold& m = *t.manifold;
        if (t.late) m.clearManifold();
        else if (t.found) {
            PutBack(t);
            const int children[2] = {m.getContactPoint(0).m_index0, m.getContactPoint(0).m_index1};
            m.clearManifold();
            for (int p = 0; p < t.meeting.count; ++p) {
                const btVector3& at = t.meeting.points[p];
                btManifoldPoint point(m.getBody0()->getWorldTransform().invXform(at),
                                      m.getBody1()->getWorldTransform().invXform(at), t.meeting.normal, 0);
                point.m_positionWorldOnA = point.m_positionWorldOnB = at;
                point.m_index0 = children[0];
                point.m_index1 = children[1];
                m.addManifoldPoint(point);
            }
        } else
            for (int p = 0; p < m.getNumContacts(); ++p) {
                btManifoldPoint& point = m.getContactPoint(p);
                point.setDistance(btMin(point.getDistance(), btScalar(0)));
            }
    }
    // Each corner begins with an even share: starting from nothing, the solver lets the first ones take all of a hit,
    // and friction then holds on to the spin that this gives for a moment.
    for (FirstTouch& t : firstTouches) {
        PreparePoints(*t.manifold, *t.first, *t.second);
        int corners = 0;
        for (const FirstTouch& other : firstTouches)
            if (KeyOf(*other.manifold) == KeyOf(*t.manifold)) corners += other.manifold->getNumContacts();
        const BodyCore *a = BodyBehind(*t.manifold->getBody0()), *b = BodyBehind(*t.manifold->getBody1());
        const btScalar lightness = (a ? a->rigid.getInvMass() : 0) + (b ? b->rigid.getInvMass() : 0);
        for (int p = 0; p < t.manifold->getNumContacts(); ++p) {
            btManifoldPoint& point = t.manifold->getContactPoint(p);
            const btScalar closing = -Closing(*t.manifold, point.getPositionWorldOnB()).dot(point.m_normalWorldOnB);
            point.m_appliedImpulse = btMax(closing, btScalar(0)) / lightness / corners / info.m_warmstartingFactor;
        }
    }
}

// Along the normal only, each body by its own share of the approach.
void World::PutBack(FirstTouch& t)
{
    const btVector3& normal = t.meeting.normal;
    BodyCore* ends[2] = {BodyBehind(*t.manifold->getBody0()), BodyBehind(*t.manifold->getBody1())};
    const btScalar depth = -t.way.dot(normal) * (t.meeting.back / t.way.length());
    btScalar speeds[2] = {0, 0}, gone = 0;
    for (int side = 0; side < 2; ++side)
        if (BodyCore* body = ends[side]; body && body->Free()) {
            const btScalar outward = side ? -1 : 1;
            speeds[side] = btMax(-outward * body->velocityBefore.dot(normal), btScalar(0));
            gone += outward * body->putBack.dot(normal);
        }
    const btScalar missing = depth - gone, sum = speeds[0] + speeds[1];
    btVector3 moved(0, 0, 0); // of the place where they met
    for (int side = 0; side < 2 && missing > 0 && sum > 0; ++side) {
        if (speeds[side] <= 0) continue;
        const btVector3 shift = normal * ((side ? -1 : 1) * missing * speeds[side] / sum);
        BodyCore& body = *ends[side];
        body.putBack += shift;
        body.centreBefore += shift;
        body.rigid.getWorldTransform().setOrigin(body.rigid.getWorldTransform().getOrigin() + shift);
        if (side) moved += shift;
        // What it stands on goes along under it.
        for (int i = 0; i < dispatcher.getNumManifolds(); ++i) {
            btPersistentManifold& m = *dispatcher.getManifoldByIndexInternal(i);
            if (&m == t.manifold || (m.getBody0() != &body.rigid && m.getBody1() != &body.rigid)) continue;
            for (int p = 0; p < m.getNumContacts(); ++p) {
                m.getContactPoint(p).m_positionWorldOnA += shift;
                m.getContactPoint(p).m_positionWorldOnB += shift;
            }
        }
    }
    for (int p = 0; p < t.meeting.count; ++p) t.meeting.points[p] += moved;
}

void World::AfterSolver()
{
    reports.clear();
    reports.swap(endedEarly);
    for (int i = 0; i < dispatcher.getNumManifolds(); ++i) {
        btPersistentManifold& m = *dispatcher.getManifoldByIndexInternal(i);
        if (m.getNumContacts() == 0 || (!m.getBody0()->isActive() && !m.getBody1()->isActive())) continue;
        btScalar pushed = 0;
        for (int p = 0; p < m.getNumContacts(); ++p) pushed += m.getContactPoint(p).m_appliedImpulse;
        const Pair pair(m);
        if (!pair) continue;
        if (pushed > 0) AddToTouch(m, *pair.first, *pair.second);
        else if (Deepest(m) < apart)
            if (auto touch = touches.find(KeyOf(m)); touch != touches.end()) touch->second.lastNear = step;
    }
    EndTouches();
}

void World::AddToTouch(btPersistentManifold& m, ColliderCore& first, ColliderCore& second)
{
    const auto [place, began] = touches.try_emplace(KeyOf(m));
    Touch& touch = place->second;
    if (began) {
        touch.firstStep = step;
        touch.body[0] = BodyBehind(*m.getBody0());
        touch.body[1] = BodyBehind(*m.getBody1());
        touch.fixed[0] = touch.body[0] ? nullptr : &first;
        touch.fixed[1] = touch.body[1] ? nullptr : &second;
        for (int side = 0; side < 2; ++side)
            ++(touch.body[side] ? touch.body[side]->touches : touch.fixed[side]->touches);
    }
    const bool swapped =
        (touch.body[0] ? static_cast<const void*>(touch.body[0]) : touch.fixed[0]) != m.getBody0()->getUserPointer();
    ColliderCore* colliders[2] = {swapped ? &second : &first, swapped ? &first : &second};
    if (touch.lastStep != step) {
        touch.lastStep = touch.lastNear = step;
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
        const btVector3& at = point.getPositionWorldOnB();
        report.relativeVelocity = FromBullet(VelocityBefore(touch.body[0], at) - VelocityBefore(touch.body[1], at));
    }
    if (touch.report >= 0) std::copy(touch.colliders, touch.colliders + 2, reports[touch.report].colliders);
    if (touch.firstStep == step) // a hit is over: the next step must not begin with its impulse
        for (int p = 0; p < m.getNumContacts(); ++p) {
            btManifoldPoint& point = m.getContactPoint(p);
            point.m_appliedImpulse = point.m_appliedImpulseLateral1 = point.m_appliedImpulseLateral2 = 0;
        }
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
        if (touch.lastNear != step && sleeps(touch.body[0]) && sleeps(touch.body[1]))
            ++touch.lastNear; // time stands still
        if (step - touch.lastNear < quietSteps) {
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

bool World::Touching(const Collider& a, const Collider& b) const
{
    const ColliderCore *first = ColliderCore::Of(a), *second = ColliderCore::Of(b);
    if (!first || !second || first->Touches() == 0 || second->Touches() == 0) return false;
    return touches.contains(KeyOf(first->Toucher(), second->Toucher()));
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
