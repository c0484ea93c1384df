// Ties the wheels to bodies and ground: one ray for each wheel, then the solver, then its impulses into the bodies.
#include "engine/core/Frame.h"
#include "engine/core/Log.h"
#include "engine/math/Rotation.h"
#include "engine/physics/Physics.h"
#include "engine/physics/PhysicsCore.h"
#include "engine/physics/PhysicsWheel.h"
#include "engine/physics/WheelSolver.h"
#include <array>
#include <bit>

namespace {

constexpr float steepestGround = 0.1f; // a surface whose normal·up is smaller is a wall
constexpr float jump = 2.f;            // m/s: after a larger change from outside the wheels roll along
constexpr float parkingSpeed = 0.25f;  // m/s
constexpr float parkingReach = 0.05f;  // m
constexpr float parkingPull = 0.1f;    // share of the offset taken back in one step
constexpr float fastestPull = 0.25f;   // m/s: enough for a trailer on a hill or a load on the bonnet
constexpr float heaviestPush = 20.f;   // times the weight of a loose body under the wheel

struct Vehicle {
    Ref<Body> body;
    std::vector<PhysicsWheel*> wheels; // switched-off ones too: where one is lost, the corner drops
    Vec3 lastVelocity;                 // at the end of the last step
    bool stepped = false;              // in the last step
};

struct Footing { // what a wheel stands on
    PhysicsWheel* wheel = nullptr;
    btVector3 point;
    Collider* collider = nullptr;
    btRigidBody* body = nullptr; // none: static
    float sliding = 0;           // m/s, of the tyre over it
};

std::vector<PhysicsWheel*> allWheels; // created and not yet destroyed
std::vector<Vehicle> vehicles;
bool changed = false; // wheels came or went

// Of the vehicle at hand; the memory is kept.
std::vector<Footing> footings;
std::vector<SprungWheel> sprung;
std::vector<btTransform> placed;
std::vector<Vec2> places;
std::vector<float> loads;
std::vector<ColliderCore*> near; // the vehicle

struct GroundSearch {
    const PhysicsWheel& wheel;
    const Node& vehicle;
    const btRigidBody& rigid;
};
bool IsGround(const Collider& other, void* context)
{
    const auto& search = *static_cast<const GroundSearch*>(context);
    if (!PhysicsWorld::MayTouch(search.wheel, other) || other.node->IsBelow(search.vehicle)) return false;
    if (const Body* body = PhysicsWorld::BodyOf(other)) // a trailer's wheels don't climb its car
        if (const btRigidBody* rigid = PhysicsWorld::Rigid(*body); rigid && !search.rigid.checkCollideWith(rigid))
            return false;
    if (!PhysicsWorld::HasIgnored(other)) return true;
    bool ignored = false; // what the car's hull passes through does not carry its wheels either
    search.vehicle.EachInTree<Collider>(Which::Active, [&](Collider& own) {
        ignored = ignored || (!own.trigger && Ignored(&own, const_cast<Collider*>(&other)));
    });
    return !ignored;
}

// Of the ground at a point, in the coming step.
Vec3 SurfaceVelocity(const btRigidBody& ground, const btVector3& point, float step)
{
    btVector3 velocity = ground.getLinearVelocity(), turning = ground.getAngularVelocity();
    if (ground.isKinematicObject()) // Bullet itself works it out later
        btTransformUtil::calculateVelocity(ground.getInterpolationWorldTransform(), ground.getWorldTransform(), step,
                                           velocity, turning);
    return FromBullet(velocity + turning.cross(point - ground.getWorldTransform().getOrigin()));
}

} // namespace

// One vehicle's wheels in one step.
struct WheelStage {
    Vehicle& vehicle;
    btRigidBody& rigid;
    const float step;
    const Node& root;
    const btTransform frame; // of the root
    SprungBody body;

    WheelStage(Vehicle& v, btRigidBody& r, float dt)
        : vehicle(v), rigid(r), step(dt), root(*v.body->node), frame(BodyCore::Of(*v.body)->NodeFrame())
    {
    }

    static void Run(float step);
    static void StepEnded();
    static void Group();
    static bool Regrouped();
    static void AcceptSettings(PhysicsWheel&);

    void Step();
    void ReadBody();
    void ShareLoads();
    void LookAround();
    void ReadWheel(SprungWheel&, Footing&, const btTransform&, bool roll);
    void FindGround(SprungWheel&, Footing&, const btTransform&);
    void Park(SprungWheel&, const Footing&, Vec3 sliding);
    void WriteWheel(const SprungWheel&, const Footing&);
    void PushGround(const SprungWheel&, const Footing&);
};

void PhysicsWheel::Created()
{
    Collider::Created();
    static const bool added = [] {
        PhysicsWorld::SetWheelStage(WheelStage::Run);
        AtPhase(Phase::PhysicsWorld, WheelStage::StepEnded); // after the world's own step
        return true;
    }();
    (void)added;
    allWheels.push_back(this);
    changed = true;
}

void PhysicsWheel::Destroyed()
{
    std::erase(allWheels, this);
    for (Vehicle& v : vehicles) std::erase(v.wheels, this);
    Collider::Destroyed();
}

void PhysicsWheel::Stop()
{
    grounded = running = false;
    spin = 0;
    parkedOn = {};
}

// Wheels by body. A wheel may get its body later, or another one.
void WheelStage::Group()
{
    changed = false;
    for (Vehicle& v : vehicles) v.wheels.clear();
    for (PhysicsWheel* wheel : allWheels) {
        const Ref<Body> body = wheel->AttachedBody();
        wheel->groupedUnder = body;
        if (!body) continue;
        auto v = std::find_if(vehicles.begin(), vehicles.end(), [&](Vehicle& v) { return v.body == body; });
        if (v == vehicles.end()) {
            v = vehicles.emplace(v);
            v->body = body;
        }
        v->wheels.push_back(wheel);
    }
    std::erase_if(vehicles, [](Vehicle& v) { return v.wheels.empty(); });
}

bool WheelStage::Regrouped()
{
    return std::any_of(allWheels.begin(), allWheels.end(), [](PhysicsWheel* wheel) {
        const Body* body = wheel->groupedUnder.Pointer();
        return wheel->IsActiveAndEnabled() ? PhysicsWorld::BodyOf(*wheel) != body
                                           : body && !wheel->node->IsBelow(*body->node);
    });
}

void WheelStage::Run(float step)
{
    if (changed || Regrouped()) Group();
    for (Vehicle& v : vehicles) {
        Body* body = v.body.Pointer();
        btRigidBody* rigid = body ? PhysicsWorld::Rigid(*body) : nullptr;
        v.stepped = rigid && std::any_of(v.wheels.begin(), v.wheels.end(),
                                         [](PhysicsWheel* wheel) { return wheel->IsActiveAndEnabled(); });
        if (v.stepped)
            WheelStage(v, *rigid, step).Step();
        else
            for (PhysicsWheel* wheel : v.wheels) wheel->Stop();
    }
}

void WheelStage::StepEnded()
{
    for (Vehicle& v : vehicles)
        if (v.stepped && v.body)
            if (const btRigidBody* rigid = PhysicsWorld::Rigid(*v.body.Pointer()))
                v.lastVelocity = FromBullet(rigid->getLinearVelocity());
}

void WheelStage::Step()
{
    ReadBody();
    ShareLoads();
    LookAround();
    const bool jumped = !vehicle.stepped || Length(body.velocity - vehicle.lastVelocity) > jump;
    const PhysicsWheel::Substeps* substeps = &vehicle.wheels[0]->substeps;
    sprung.clear();
    footings.clear();
    for (size_t i = 0; i < vehicle.wheels.size(); ++i) {
        PhysicsWheel& wheel = *vehicle.wheels[i];
        if (wheel.substeps.call > substeps->call) substeps = &wheel.substeps;
        if (!wheel.IsActiveAndEnabled()) continue;
        SprungWheel& s = sprung.emplace_back();
        s.staticLoad = loads[i];
        Footing& footing = footings.emplace_back();
        footing.wheel = &wheel;
        ReadWheel(s, footing, placed[i], jumped);
    }

    if (rigid.isKinematicObject()) {
        for (SprungWheel& s : sprung) {
            s.grounded = s.onGround;
            s.force = s.onGround ? s.staticLoad : 0;
        }
    } else {
        SolveWheels(body, sprung, step, Length(body.velocity) < substeps->speed ? substeps->below : substeps->above);
        // As forces: in its velocity they would look like a hit to what leans on the car.
        rigid.applyCentralForce(ToBullet(body.impulse / step));
        rigid.applyTorque(ToBullet(body.angularImpulse / step));
    }
    for (size_t i = 0; i < sprung.size(); ++i) WriteWheel(sprung[i], footings[i]);
}

void WheelStage::ReadBody()
{
    const btMatrix3x3& inertia = rigid.getInvInertiaTensorWorld();
    for (int i = 0; i < 3; ++i) body.inverseInertia[i] = FromBullet(inertia.getRow(i));
    body.mass = vehicle.body->Mass();
    body.velocity = FromBullet(rigid.getLinearVelocity());
    body.angularVelocity = FromBullet(rigid.getAngularVelocity());
    body.acceleration = FromBullet(rigid.getGravity() + rigid.getTotalForce() * rigid.getInvMass());
    body.angularAcceleration = FromBullet(inertia * rigid.getTotalTorque());
}

void WheelStage::ShareLoads()
{
    const btVector3& centre = BodyCore::Of(*vehicle.body)->centre;
    placed.clear();
    places.clear();
    for (const PhysicsWheel* wheel : vehicle.wheels) {
        btVector3 scale;
        placed.push_back(PoseOn(*wheel->node, root, scale)); // damage, repair and trailers move it at any time
        const btVector3 beside = placed.back().getOrigin() - centre;
        places.push_back({float(beside.x()), float(beside.z())});
    }
    loads.resize(places.size());
    ShareWeight(body.mass * Length(FromBullet(rigid.getGravity())), places, loads);
}

// What its wheels may stand on. One search serves all of their rays.
void WheelStage::LookAround()
{
    btVector3 low(BT_LARGE_FLOAT, BT_LARGE_FLOAT, BT_LARGE_FLOAT), high = -low;
    for (size_t i = 0; i < placed.size(); ++i) {
        AcceptSettings(*vehicle.wheels[i]);
        const WheelSettings& set = vehicle.wheels[i]->accepted;
        const btScalar size = std::abs(set.radius * vehicle.wheels[i]->node->Scale().y);
        const btScalar reach = size + std::abs(set.suspensionDistance) + 0.05;
        const btVector3 hub = frame * placed[i].getOrigin(), around(reach, reach, reach);
        low.setMin(hub - around);
        high.setMax(hub + around);
    }
    PhysicsWorld::CollidersIn(low, high, *vehicle.body, near);
}

// A setting that is not finite goes back to its last good value.
void WheelStage::AcceptSettings(PhysicsWheel& wheel)
{
    using Numbers = std::array<float, sizeof(WheelSettings) / sizeof(float)>;
    static_assert(sizeof(Numbers) == sizeof(WheelSettings));
    WheelSettings& written = wheel;
    auto numbers = std::bit_cast<Numbers>(written);
    float sum = 0; // stays 0 unless one of them is infinite or not a number
    for (float number : numbers) sum += number * 0.f;
    if (sum != 0.f) {
        const auto before = std::bit_cast<Numbers>(wheel.accepted);
        for (size_t i = 0; i < numbers.size(); ++i)
            if (!std::isfinite(numbers[i])) numbers[i] = before[i];
        written = std::bit_cast<WheelSettings>(numbers);
        if (!wheel.refusing) Notice("PhysicsWheel \"" + wheel.node->name + "\": refused a setting that is not finite");
    }
    wheel.refusing = sum != 0.f; // a stream of bad values is told once
    wheel.accepted = written;
}

void WheelStage::ReadWheel(SprungWheel& s, Footing& footing, const btTransform& place, bool jumped)
{
    constexpr float strongest = 1e7f; // N·m
    PhysicsWheel& wheel = *footing.wheel;
    const WheelSettings& set = wheel.accepted;
    const auto curve = [](const FrictionCurve& c) {
        return TyreCurve::From(c.extremumSlip, c.extremumValue, c.asymptoteSlip, c.asymptoteValue, c.stiffness);
    };
    s.radius = std::max(set.radius * std::abs(wheel.node->Scale().y), 0.01f);
    s.spinInertia = std::max(set.mass, 0.01f) * s.radius * s.radius / 2;
    s.damping = std::max(set.wheelDampingRate, 0.f);
    s.spring = std::max(set.suspensionSpring.spring, 0.f);
    s.damper = std::max(set.suspensionSpring.damper, 0.f);
    s.travel = std::max(set.suspensionDistance, 0.001f);
    s.restCompression = std::clamp(set.suspensionSpring.targetPosition, 0.f, 1.f) * s.travel;
    s.along = curve(set.forwardFriction);
    s.across = curve(set.sidewaysFriction);
    s.motorTorque = std::clamp(set.motorTorque, -strongest, strongest);
    s.brakeTorque = std::clamp(set.brakeTorque, 0.f, strongest);
    s.spin = wheel.spin;

    FindGround(s, footing, place);
    const Vec3 sliding = body.velocity + Cross(body.angularVelocity, s.arm) - s.groundVelocity;
    if ((jumped || !wheel.running) && !rigid.isKinematicObject()) s.spin = Dot(sliding, s.forward) / s.radius;
    footing.sliding = Length(sliding - s.forward * (s.spin * s.radius));
    Park(s, footing, sliding);
}

// One ray from above the wheel down to where the tyre ends with the suspension hanging.
void WheelStage::FindGround(SprungWheel& s, Footing& footing, const btTransform& placeOnBody)
{
    const float steer = footing.wheel->accepted.steerAngle * degreesToRadians;
    const btTransform place = frame * placeOnBody; // at full compression
    const btVector3& centre = rigid.getWorldTransform().getOrigin();
    const Vec3 hub = FromBullet(place.getOrigin() - centre);
    s.up = FromBullet(place.getBasis().getColumn(1));
    s.forward = FromBullet(place.getBasis() * btVector3(std::sin(steer), 0, std::cos(steer)));
    s.arm = hub;

    GroundSearch search{*footing.wheel, root, rigid};
    ColliderRay ray;
    ray.from = place.getOrigin() + ToBullet(s.up * s.radius);
    ray.to = place.getOrigin() - ToBullet(s.up * (s.travel + s.radius));
    ray.among = &near;
    ray.accept = IsGround;
    ray.context = &search;
    if (!PhysicsWorld::Cast(ray)) return;
    s.normal = FromBullet(ray.normal);
    if (Dot(s.normal, s.up) < steepestGround) return;

    s.onGround = true;
    s.compression = s.travel + 2 * s.radius - float(ray.distance);
    s.arm = hub + s.up * (s.radius - float(ray.distance) + footing.wheel->accepted.forceAppPointDistance);
    s.forward = Normalized(s.forward - s.normal * Dot(s.forward, s.normal));
    s.right = Cross(s.normal, s.forward);
    footing.point = ray.point;
    footing.collider = ray.collider;
    if (Body* under = PhysicsWorld::BodyOf(*ray.collider)) footing.body = PhysicsWorld::Rigid(*under);
    if (footing.body) s.groundVelocity = SurfaceVelocity(*footing.body, centre + ToBullet(s.arm), step);
}

// A braked wheel that stands still is drawn back to where it first stood. Rounding would let the car creep downhill,
// and so would what contacts and joints do after the wheels had their turn.
void WheelStage::Park(SprungWheel& s, const Footing& footing, Vec3 sliding)
{
    PhysicsWheel& wheel = *footing.wheel;
    const bool firm = s.onGround && (!footing.body || footing.body->isKinematicObject());
    if (!firm || s.brakeTorque <= 0 || s.spin != 0 || Length(sliding) > parkingSpeed) {
        wheel.parkedOn = {};
        return;
    }
    const Node& ground = *footing.collider->node;
    const btTransform frame(ToBullet(ground.Rotation()), ToBullet(ground.Position()));
    const btVector3 point = frame.invXform(footing.point);
    btVector3 first(wheel.parkedAt[0], wheel.parkedAt[1], wheel.parkedAt[2]);
    const Vec3 offset = FromBullet(frame.getBasis() * (point - first));
    if (wheel.parkedOn.Pointer() != footing.collider || Length(offset) > parkingReach) {
        wheel.parkedOn = footing.collider;
        for (int i = 0; i < 3; ++i) wheel.parkedAt[i] = point[i];
        return;
    }
    s.pullForward = std::clamp(parkingPull * Dot(offset, s.forward) / step, -fastestPull, fastestPull);
    s.pullRight = std::clamp(parkingPull * Dot(offset, s.right) / step, -fastestPull, fastestPull);
}

void WheelStage::WriteWheel(const SprungWheel& s, const Footing& footing)
{
    PhysicsWheel& wheel = *footing.wheel;
    wheel.running = true;
    wheel.grounded = s.grounded;
    wheel.spin = s.spin;
    wheel.angle = std::remainder(wheel.angle + s.spin * step, 2 * pi);
    wheel.compression = s.onGround ? s.compression : 0;
    if (!s.grounded) return;
    wheel.hit = {.point = FromBullet(footing.point),
                 .normal = s.normal,
                 .forward = s.forward,
                 .sideways = s.right,
                 .force = s.force,
                 .forwardSlip = s.forwardSlip,
                 .sidewaysSlip = s.sidewaysSlip,
                 .collider = footing.collider};
    if (footing.body && !footing.body->isKinematicObject()) PushGround(s, footing);
}

// What the wheel stands on gets the opposite push. A light plank is neither shot away by a car's weight nor dragged
// faster than the tyre moves over it.
void WheelStage::PushGround(const SprungWheel& s, const Footing& footing)
{
    btRigidBody& ground = *footing.body;
    const btVector3 arm = footing.point - ground.getWorldTransform().getOrigin();
    const float mass = 1 / float(ground.getInvMass()), gravity = Length(WorldGravity());
    const float load = std::min(Dot(s.impulse, s.normal) / step, heaviestPush * mass * gravity);
    ground.applyForce(ToBullet(s.normal * -load), arm); // put into its velocity, it would seem to hit what it lies on

    Vec3 drag = s.impulse - s.normal * Dot(s.impulse, s.normal);
    const float most = mass * (footing.sliding + gravity * step);
    if (const float size = Length(drag); size > most) drag *= most / size;
    ground.applyImpulse(ToBullet(-drag), arm);
    ground.activate(true);
}
