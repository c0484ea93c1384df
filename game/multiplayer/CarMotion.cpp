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

void CarMotion::KeepToWayFrom(Vec3 before, float seconds)
{
    constexpr float sudden = 6;        // m/s that a push may add between two messages
    constexpr float shortest = 0.015f; // s
    const float mean = Distance(position, before) / std::max(shortest, seconds);
    velocity = ClampLength(velocity, (mean <= topSpeed ? 1.5f * mean : 0) + sudden);
}
