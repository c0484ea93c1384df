#include "content/places/RoundDriver.h"
#include "engine/core/Clock.h"
#include "engine/core/Node.h"
#include "engine/math/Numbers.h"
#include "engine/math/Rotation.h"
#include "vehicle/core/VOKA.h"
#include "vehicle/core/VOKA_Axle.h"
#include "vehicle/core/VOKA_CarController.h"
#include "vehicle/core/VOKA_SceneManager.h"

bool RoundDriver::Take()
{
    const Ref<VOKA_CarController> player = VOKA_SceneManager::Instance()->activePlayerVehicle;
    if (!player || !player->Inputs() || player->Inputs()->IsControlled()) return false;
    car = player;
    control = car->Inputs()->AcquireControl(this, true);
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

void RoundDriver::BackOnTheRoad()
{
    VOKA::Transport(car, way[nearest] + Vec3{0, 0.6f, 0}, LookAlong(Ahead(spacing * 2) - way[nearest]));
    standing = 0;
}

void RoundDriver::Frame()
{
    if (released || way.size() < 3) return;
    if (!control.IsValid()) {
        released = bool(car); // somebody took the wheel
        if (released || !Take()) return;
    }
    const Vec3 place = car->node->Position();
    for (size_t next; Distance(way[next = (nearest + 1) % way.size()], place) < Distance(way[nearest], place);)
        nearest = next;

    const float speed = std::fabs(car->speed) / 3.6f; // m/s
    const Vec3 aim = car->node->PointToLocal(Ahead(5 + speed * 0.4f));
    constexpr float wheelbase = 2.7f;
    const float angle = std::atan2(2 * wheelbase * aim.x, aim.x * aim.x + aim.z * aim.z) * radiansToDegrees;
    const float most = car->FrontAxle() ? car->FrontAxle()->maxSteerAngle : 40;
    const float ignored = car->Inputs()->steeringDeadzone, wanted = Clamp(angle / most, -1.f, 1.f);
    pedals->steerInput = std::fabs(wanted) > 0.001f ? Sign(wanted) * ignored + wanted * (1 - ignored) : 0;

    const float missing = AllowedSpeed(speed) - speed;
    pedals->throttleInput = Clamp(missing * 0.35f + 0.12f, 0.f, 0.85f);
    pedals->brakeInput = Clamp(-missing * 0.3f - 0.15f, 0.f, 1.f);
    standing = speed < 0.5f ? standing + Clock::deltaTime : 0;
    if (standing > 4) BackOnTheRoad();
    control.Set(pedals); // every frame: a preset or a reset gives the car a fresh record
}
