#include "featurelab_demo/demo/props/VOKA_CrashShredder.h"
#include "engine/physics/Body.h"

void VOKA_CrashShredder::PhysicsStep()
{
    constexpr float fastest = 5; // rad/s
    if (!rigid) return;
    rigid->AddLocalTorque(direction * force, Push::Acceleration);
    const Vec3 spin = rigid->AngularVelocity();
    if (Length(spin) > fastest) rigid->SetAngularVelocity(Normalized(spin) * fastest);
}
