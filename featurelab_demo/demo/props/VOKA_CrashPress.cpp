#include "featurelab_demo/demo/props/VOKA_CrashPress.h"
#include "engine/core/Clock.h"
#include "engine/physics/Body.h"

void VOKA_CrashPress::PhysicsStep()
{
    if (rigid) rigid->AddLocalForce({0, length * float(std::sin(Clock::time * speed)), 0}, Push::Acceleration);
}
