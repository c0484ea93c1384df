#include "vehicle/input_camera_hud/camera/VOKA_WheelCamera.h"
#include "engine/core/Node.h"
#include "engine/physics/Body.h"

void VOKA_WheelCamera::FixShake()
{
    if (node->ActiveInTree()) Run(RestartInterpolation());
}

Routine VOKA_WheelCamera::RestartInterpolation()
{
    if (!node->Get<Body>()) co_return;
    co_await NextPhysicsStep();
    if (Ref<Body> body = node->Get<Body>()) body->SetInterpolation(Interpolation::None);
    co_await NextPhysicsStep();
    if (Ref<Body> body = node->Get<Body>()) body->SetInterpolation(Interpolation::Interpolate);
}
