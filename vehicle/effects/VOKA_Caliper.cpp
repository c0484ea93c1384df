#include "vehicle/effects/VOKA_Caliper.h"
#include "engine/core/Log.h"
#include "engine/core/Node.h"
#include "engine/math/Rotation.h"
#include "vehicle/core/VOKA_WheelCollider.h"

void VOKA_Caliper::Created()
{
    if (!wheelCollider) {
        LogError("WheelCollider is not selected for this caliper named " + node->name, this);
        SetEnabled(false);
        return;
    }
    newPivot = NewNode("Pivot_" + node->name, wheelCollider->WheelCollider()->node);
    node->SetParent(newPivot);
    defLocalRotation = newPivot->LocalRotation();
}

void VOKA_Caliper::AfterFrame()
{
    if (!newPivot || !wheelCollider || !wheelCollider->wheelModel || !wheelCollider->WheelCollider()) return;
    const PhysicsWheel& wheel = *wheelCollider->WheelCollider();
    const float side = wheelCollider->node->LocalPosition().x < 0 ? -1.f : 1.f;
    newPivot->SetPosition(wheelCollider->wheelModel->Position());
    newPivot->SetLocalPosition(newPivot->LocalPosition() + Vec3{0, 0.5f * wheel.suspensionDistance, 0});
    newPivot->SetLocalRotation(defLocalRotation *
                               Euler(side * wheelCollider->caster, wheel.steerAngle, side * wheelCollider->camber));
}
