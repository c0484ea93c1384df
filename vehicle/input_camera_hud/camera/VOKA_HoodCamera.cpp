#include "vehicle/input_camera_hud/camera/VOKA_HoodCamera.h"
#include "engine/core/Log.h"
#include "engine/core/Node.h"
#include "engine/physics/Body.h"
#include "engine/physics/SixAxisJoint.h"
#include "vehicle/core/VOKA_CarController.h"

void VOKA_HoodCamera::Started() { CheckJoint(); }

void VOKA_HoodCamera::CheckJoint()
{
    Ref<SixAxisJoint> joint = node->Get<SixAxisJoint>();
    if (!joint || joint->connectedBody) return;
    if (Ref<VOKA_CarController> vehicle = CarController()) {
        joint->connectedBody = vehicle->Rigid();
        return;
    }
    LogError("Hood camera on " + node->TopParent()->name +
                 " has a ConfigurableJoint with no connected body. Removing joint and rigidbody.",
             this);
    Destroy(joint);
    Destroy(node->Get<Body>());
}

void VOKA_HoodCamera::FixShake()
{
    if (node->ActiveInTree()) Run(SwitchInterpolationOff());
}

Routine VOKA_HoodCamera::SwitchInterpolationOff()
{
    if (!node->Get<Body>()) co_return;
    co_await NextPhysicsStep();
    if (Ref<Body> body = node->Get<Body>()) body->SetInterpolation(Interpolation::None);
}

void VOKA_HoodCamera::SetDefaults()
{
    Ref<SixAxisJoint> joint = node->Get<SixAxisJoint>();
    Ref<VOKA_CarController> vehicle = node->InParents<VOKA_CarController>();
    if (!joint || !vehicle) return;
    joint->connectedBody = vehicle->node->Get<Body>();
    joint->connectedMassScale = 0;
}
