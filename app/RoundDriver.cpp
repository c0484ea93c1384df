#include "app/RoundDriver.h"
#include "content/places/Places.h"
#include "engine/core/Clock.h"
#include "engine/core/Node.h"
#include "engine/math/Numbers.h"
#include "engine/math/Rotation.h"
#include "engine/physics/Body.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Queries.h"
#include "game/core/TARV_GameplayManager.h"
#include "game/core/TARV_Player.h"
#include "traffic_ai/traffic/NIVO_TrafficLight.h"
#include "vehicle/core/VOKA.h"
#include "vehicle/core/VOKA_Axle.h"
#include "vehicle/core/VOKA_CarController.h"
#include "vehicle/core/VOKA_SceneManager.h"
#include "vehicle/replay/VOKA_ReplayDirector.h"

void RoundDriver::JoinTown()
{
    if (NodeNamed("Town")) NewNode("Driver")->Add<RoundDriver>()->way = TownRound();
}

bool RoundDriver::Take()
{
    const Ref<VOKA_CarController> player = VOKA_SceneManager::Instance()->activePlayerVehicle;
    if (!player || !player->Inputs() || player->Inputs()->IsControlled()) return false;
    car = player;
    control = car->Inputs()->AcquireControl(this, true);
    lights = All<NIVO_TrafficLight>();
    for (size_t i = 0; i < way.size(); ++i)
        if (Distance(way[i], car->node->Position()) < Distance(way[nearest], car->node->Position())) nearest = i;
    return true;
}

Vec3 RoundDriver::Ahead(float distance) const { return way[(nearest + size_t(distance / spacing)) % way.size()]; }

float RoundDriver::AllowedSpeed(float speed) const
{
    constexpr float reach = 4; // m between the points that measure a bend
    float allowed = topSpeed / 3.6f;
    for (float distance = 0; distance < speed * speed / (2 * braking) + 12; distance += spacing) {
        const Vec3 a = Ahead(distance), b = Ahead(distance + reach), c = Ahead(distance + 2 * reach);
        const float bend = Angle(b - a, c - b) * degreesToRadians / reach; // 1/m
        allowed = std::min(allowed, std::sqrt(sideways / std::max(bend, 0.001f) + 2 * braking * distance));
    }
    return allowed;
}

float RoundDriver::SpeedBehindOthers() const
{
    constexpr float sight = 50, ownLength = 5; // m
    const auto before = [&](float distance) { return std::sqrt(2 * braking * std::max(distance - ownLength, 0.f)); };
    for (float distance = ownLength - 1; distance < sight; distance += spacing) {
        const Vec3 place = Ahead(distance);
        if (const Ref<Body> other = OtherCarAt(place, 1.1f))
            return before(distance) + std::max(Dot(other->Velocity(), car->node->Forward()), 0.f);
        for (const Ref<NIVO_TrafficLight>& light : lights)
            if (light && light->triggerCollider->IsEnabled() &&
                Distance(light->triggerCollider->Bounds().ClosestPoint(place), place) < spacing * 0.6f)
                return before(distance);
    }
    return infinity;
}

Ref<Body> RoundDriver::OtherCarAt(Vec3 place, float radius) const
{
    Ref<Collider> found[32];
    const LayerMask cars = LayerBit(LayerNamed("VOKA_Vehicle")) | LayerBit(LayerNamed("NIVO_TrafficVehicle"));
    const int count = InSphere(place + Vec3{0, 0.6f, 0}, radius, found, cars, Triggers::Ignore);
    for (int i = 0; i < count; ++i)
        if (!found[i]->node->IsBelow(*car->node)) return found[i]->AttachedBody();
    return {};
}

void RoundDriver::BackOnTheRoad()
{
    for (size_t tried = 0; tried < way.size() && (OtherCarAt(Ahead(0), 3) || OtherCarAt(Ahead(6), 3)); ++tried)
        nearest = (nearest + 1) % way.size(); // past whoever blocks it
    VOKA::Transport(car, way[nearest] + Vec3{0, 0.6f, 0}, LookAlong(Ahead(spacing * 2) - way[nearest]));
    standing = waiting = 0;
}

void RoundDriver::PayFine()
{
    const Ref<TARV_GameplayManager> gameplay = TARV_GameplayManager::Instance();
    arrested = gameplay && gameplay->player && gameplay->player->busted ? arrested + Clock::deltaTime : 0;
    if (arrested > 2) gameplay->PayFineToBeFree();
}

void RoundDriver::Frame()
{
    if (released || way.size() < 3 || VOKA_ReplayDirector::IsActive) return;
    PayFine();
    if (!control.IsValid()) {
        released = bool(car); // somebody took the wheel
        if (released || !Take()) return;
    }
    const Vec3 place = car->node->Position();
    for (size_t next; Distance(way[next = (nearest + 1) % way.size()], place) < Distance(way[nearest], place);)
        nearest = next;

    const float speed = std::fmin(std::fabs(car->speed), 2 * topSpeed) / 3.6f; // m/s; a hurled car may report any speed
    const Vec3 aim = car->node->PointToLocal(Ahead(5 + speed * 0.4f));
    constexpr float wheelbase = 2.7f;
    const float angle = std::atan2(2 * wheelbase * aim.x, aim.x * aim.x + aim.z * aim.z) * radiansToDegrees;
    const float most = car->FrontAxle() ? car->FrontAxle()->maxSteerAngle : 40;
    const float ignored = car->Inputs()->steeringDeadzone, wanted = Clamp(angle / most, -1.f, 1.f);
    pedals->steerInput = std::fabs(wanted) > 0.001f ? Sign(wanted) * ignored + wanted * (1 - ignored) : 0;

    const float behindOthers = SpeedBehindOthers();
    const float missing = std::min(AllowedSpeed(speed), behindOthers) - speed;
    pedals->throttleInput = behindOthers > 0.5f ? Clamp(missing * 0.35f + 0.12f, 0.f, 0.85f) : 0;
    pedals->brakeInput = behindOthers > 0.5f ? Clamp(-missing * 0.3f - 0.15f, 0.f, 1.f) : 0.6f;
    standing = speed < 0.5f && behindOthers > 1 ? standing + Clock::deltaTime : 0;
    waiting = speed < 2 ? waiting + Clock::deltaTime : 0;
    if (standing > 4 || waiting > 35) BackOnTheRoad();
    control.Set(pedals); // every frame: a preset or a reset gives the car a fresh record
}
