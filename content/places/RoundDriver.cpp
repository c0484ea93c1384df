#include "content/places/RoundDriver.h"
#include "engine/core/Node.h"
#include "engine/math/Numbers.h"
#include "engine/math/Rotation.h"
#include "vehicle/core/VOKA_Axle.h"
#include "vehicle/core/VOKA_CarController.h"
#include "vehicle/core/VOKA_SceneManager.h"

bool RoundDriver::Take()
{
    car = VOKA_SceneManager::Instance()->activePlayerVehicle;
    if (!car || !car->Inputs() || car->Inputs()->IsControlled()) return false;
    control = car->Inputs()->AcquireControl(this, true);
    control.Set(pedals);
    for (size_t i = 0; i < way.size(); ++i)
        if (Distance(way[i], car->node->Position()) < Distance(way[nearest], car->node->Position())) nearest = i;
    return true;
}

size_t RoundDriver::Ahead(size_t from, float distance) const
{
    for (size_t steps = 0; distance > 0 && steps < way.size(); ++steps) {
        const size_t next = (from + 1) % way.size();
        distance -= Distance(way[from], way[next]);
        from = next;
    }
    return from;
}

float RoundDriver::AllowedSpeed(float speed) const
{
    constexpr float reach = 6, braking = 4; // m between the points that measure a bend; m/s²
    float allowed = topSpeed / 3.6f;
    for (float distance = 0; distance < speed * speed / (2 * braking) + 12; distance += 4) {
        const size_t a = Ahead(nearest, distance), b = Ahead(a, reach), c = Ahead(b, reach);
        const float bend = Angle(way[b] - way[a], way[c] - way[b]) * degreesToRadians / std::max(Distance(way[a], way[c]) / 2, 1.f);
        const float there = std::sqrt(sideways / std::max(bend, 0.001f));
        allowed = std::min(allowed, std::sqrt(there * there + 2 * braking * distance));
    }
    return allowed;
}

void RoundDriver::Frame()
{
    if (released || way.size() < 3) return;
    if (!control.IsValid()) {
        released = bool(car); // somebody took the wheel
        if (released || !Take()) return;
    }
    const Vec3 place = car->node->Position();
    for (size_t next; Distance(way[next = (nearest + 1) % way.size()], place) < Distance(way[nearest], place);) nearest = next;

    const float speed = std::fabs(car->speed) / 3.6f; // m/s
    const Vec3 aim = car->node->PointToLocal(way[Ahead(nearest, 4.5f + speed * 0.45f)]);
    constexpr float wheelbase = 2.7f;
    const float angle = std::atan2(2 * wheelbase * aim.x, aim.x * aim.x + aim.z * aim.z) * radiansToDegrees;
    const float most = car->FrontAxle() ? car->FrontAxle()->maxSteerAngle : 40;
    pedals->steerInput = Clamp(angle / most, -1.f, 1.f);

    const float missing = AllowedSpeed(speed) - speed;
    pedals->throttleInput = Clamp(missing * 0.35f + 0.12f, 0.f, 0.85f);
    pedals->brakeInput = Clamp(-missing * 0.3f - 0.15f, 0.f, 1.f);
}
