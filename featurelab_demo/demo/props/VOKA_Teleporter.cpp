#include "featurelab_demo/demo/props/VOKA_Teleporter.h"
#include "featurelab_demo/demo/props/VehicleOf.h"
#include "vehicle/core/VOKA.h"

void VOKA_Teleporter::TriggerEntered(Ref<Collider> other)
{
    const Ref<VOKA_CarController> vehicle = VehicleOf(other);
    if (vehicle && !other->trigger) VOKA::Transport(vehicle, spawnPoint->Position(), spawnPoint->Rotation());
}
