#include "featurelab_demo/demo/props/VOKA_TransportOnTrigger.h"
#include "featurelab_demo/demo/props/VehicleOf.h"
#include "vehicle/core/VOKA.h"

void VOKA_TransportOnTrigger::TriggerEntered(Ref<Collider> other)
{
    const Ref<VOKA_CarController> vehicle = VehicleOf(other);
    if (!vehicle || other->trigger) return;
    const Quat rotation = resetRotation ? transportToHere->Rotation() : vehicle->node->Rotation();
    VOKA::Transport(vehicle, transportToHere->Position(), rotation, resetVelocity);
}
