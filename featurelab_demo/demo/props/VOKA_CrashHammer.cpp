#include "featurelab_demo/demo/props/VOKA_CrashHammer.h"
#include "engine/core/Clock.h"
#include "engine/physics/Body.h"

void VOKA_CrashHammer::Started()
{
    if (!Attach()) SetEnabled(false);
}

void VOKA_CrashHammer::PhysicsStep()
{
    if (rigid) rigid->AddLocalForce(torque * (length * float(std::sin(Clock::time * speed))), Push::Acceleration);
}
