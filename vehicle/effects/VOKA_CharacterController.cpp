#include "vehicle/effects/VOKA_CharacterController.h"
#include "engine/core/Clock.h"
#include "engine/core/Node.h"
#include "engine/physics/Contact.h"
#include "vehicle/core/VOKA_CarController.h"
#include "vehicle/effects/DriverAnimator.h"

void VOKA_CharacterController::Started()
{
    if (!animator) animator = node->InTree<DriverAnimator>();
    carController = node->Get<VOKA_CarController>();
}

void VOKA_CharacterController::Frame()
{
    if (!carController || !carController->Rigid()) return;
    const float dt = Clock::deltaTime;
    steerInput += (carController->steerInput_V - steerInput) * Clamp01(5 * dt);
    directionInput = node->DirectionToLocal(carController->Rigid()->Velocity()).z;
    if (directionInput <= -2) reversing = true;
    if (directionInput > -1) reversing = false;
    impactInput = Clamp01(impactInput - 5 * dt);
    gearInput = carController->shiftingNow ? 1 : Clamp01(gearInput - 5 * dt);

    if (!animator) return;
    animator->SetBool(driverReversingParameter, reversing);
    animator->SetBool(driverDangerParameter, impactInput > 0.5f);
    animator->SetBool(driverShiftingGearParameter, gearInput > 0.5f);
    animator->SetFloat(driverSteeringParameter, steerInput);
}

void VOKA_CharacterController::ContactBegan(const Contact& collision)
{
    if (Length(collision.relativeVelocity) >= 2.5f) impactInput = 1;
}
