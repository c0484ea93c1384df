#pragma once
// Small helpers that the driving aids share. Included by their own sources only.
#include "engine/core/Clock.h"
#include "engine/math/Numbers.h"
#include "engine/physics/Body.h"
#include "engine/physics/PhysicsWheel.h"
#include "vehicle/core/VOKA_Axle.h"
#include "vehicle/core/VOKA_Stability.h"
#include "vehicle/core/VOKA_WheelCollider.h"

namespace stability {

// One step towards the target; rate in 1/s.
inline float Approach(float value, float target, float rate)
{
    return value + (target - value) * Clamp01(rate * Clock::deltaTime);
}
inline Vec3 Approach(Vec3 value, Vec3 target, float rate)
{
    return value + (target - value) * Clamp01(rate * Clock::deltaTime);
}

inline float YawRate(const Body& body) { return body.AngularVelocity().y; } // rad/s, positive to the right
inline void SetYawRate(Body& body, float rate)
{
    const Vec3 velocity = body.AngularVelocity();
    body.SetAngularVelocity({velocity.x, rate, velocity.z});
}

template<class F> void ForWheels(const Ref<VOKA_Axle>& axle, F&& visit) // left, then right
{
    if (!axle) return;
    if (VOKA_WheelCollider* left = axle->leftWheelCollider.Pointer()) visit(*left);
    if (VOKA_WheelCollider* right = axle->rightWheelCollider.Pointer()) visit(*right);
}

inline bool IsGrounded(const VOKA_WheelCollider& wheel) // a lost wheel keeps its last flag
{
    const PhysicsWheel* physics = wheel.WheelCollider().Pointer();
    return wheel.isGrounded && physics && physics->IsEnabled();
}
inline float Load(const VOKA_WheelCollider& wheel) { return IsGrounded(wheel) ? wheel.wheelHit.force : 0; } // N

inline Vec3* KnownForceOf(std::vector<VOKA_Stability::WheelForce>& forces, const VOKA_WheelCollider& wheel)
{
    for (auto& entry : forces)
        if (entry.wheel == wheel.Key()) return &entry.force;
    return nullptr;
}
inline Vec3& ForceOf(std::vector<VOKA_Stability::WheelForce>& forces, const VOKA_WheelCollider& wheel)
{
    if (Vec3* known = KnownForceOf(forces, wheel)) return *known;
    return forces.emplace_back(VOKA_Stability::WheelForce{wheel.Key()}).force;
}

} // namespace stability
