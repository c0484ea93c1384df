#include "featurelab_demo/demo/props/VOKA_RepairStation.h"
#include "featurelab_demo/demo/props/VehicleOf.h"
#include "vehicle/damage/VOKA_Damage.h"

void VOKA_RepairStation::TriggerEntered(Ref<Collider> other)
{
    const Ref<VOKA_CarController> vehicle = VehicleOf(other);
    if (vehicle && vehicle->Damage()) vehicle->Damage()->repairNow = true;
}
