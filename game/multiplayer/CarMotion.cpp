#include "game/multiplayer/CarMotion.h"
#include "engine/math/Numbers.h"
#include "engine/math/Rotation.h"
#include "engine/net/NetStream.h"

void CarMotion::Write(StreamWriter& out) const
{
    out.Write(position);
    out.Write(rotation);
    out.Write(velocity);
    out.Write(angularVelocity);
}

CarMotion CarMotion::Read(StreamReader& in)
{
    return {in.Read<Vec3>(), in.Read<Quat>(), in.Read<Vec3>(), in.Read<Vec3>()};
}

bool CarMotion::MakePlayable()
{
    if (!(Length(position) <= farthest && std::fabs(Dot(rotation, rotation) - 1) < 0.5f)) return false;
    rotation = Normalized(rotation);
    velocity = ClampLength(velocity, topSpeed);
    angularVelocity = ClampLength(angularVelocity, topSpin);
    return true;
}

// Part of the speed before may be lost at any time, in a crash; what is new must have been gained.
void CarMotion::GainFrom(const CarMotion& before, float seconds)
{
    constexpr float engine = 15;                 // m/s²; falling gives less
    constexpr float mostPush = 12, pushBack = 3; // m/s, and m/s that come back in a second
    const float had = Dot(before.velocity, before.velocity);
    const Vec3 kept = had > 0 ? before.velocity * Clamp01(Dot(velocity, before.velocity) / had) : Vec3();
    const Vec3 gained = velocity - kept;
    push = std::min(mostPush, before.push + pushBack * seconds);
    const float pushed = Clamp(Length(gained) - engine * seconds, 0.f, push);
    push -= pushed;
    velocity = kept + ClampLength(gained, engine * seconds + pushed);
}

void CarMotion::KeepToWayFrom(const CarMotion& before, float seconds)
{
    constexpr float push = 6, twist = 1.5f; // m/s and rad/s that a hit may add between two messages
    constexpr float shortest = 0.015f;      // s
    seconds = std::max(shortest, seconds);
    const float speed = Distance(position, before.position) / seconds;
    const float spin = Angle(rotation, before.rotation) * degreesToRadians / seconds;
    const bool jumped = speed > topSpeed;
    velocity = ClampLength(velocity, (jumped ? 0 : 1.5f * speed) + push);
    angularVelocity = ClampLength(angularVelocity, (jumped ? 0 : 1.5f * spin) + twist);
    GainFrom(before, std::min(seconds, 1.f));
}
