#pragma once
#include "engine/core/Node.h"
#include "engine/math/Rotation.h"

// The steering input of a drive straight at something: 0 while the nose points at it. A car that earlier gates have
// crashed pulls to one side, and would pass it by.
inline float SteeringAt(const Node& car, Vec3 target)
{
    constexpr float slack = 2, fullLock = 40; // degrees
    constexpr float most = 0.15f;
    const float off = SignedAngle(ProjectOnPlane(car.Forward(), Vec3::Up()),
                                  ProjectOnPlane(target - car.Position(), Vec3::Up()), Vec3::Up());
    return Clamp((off - Clamp(off, -slack, slack)) / fullLock, -most, most);
}
