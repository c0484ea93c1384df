#include "featurelab_demo/demo/props/VOKA_SpikeStrip.h"
#include "featurelab_demo/demo/props/VehicleOf.h"
#include "vehicle/core/VOKA_WheelCollider.h"
#include "vehicle/damage/VOKA_Damage.h"

void VOKA_SpikeStrip::Created()
{
    col = node->Get<Collider>();
    if (col) col->trigger = true;
}

void VOKA_SpikeStrip::TriggerStayed(Ref<Collider> other)
{
    const Ref<VOKA_CarController> vehicle = VehicleOf(other);
    if (!vehicle || !col || !IsEnabled()) return;
    const Box spikes = col->Bounds();
    for (const Ref<VOKA_WheelCollider>& wheel : vehicle->AllWheelColliders()) {
        if (!wheel || !spikes.Contains(wheel->node->Position())) continue;
        wheel->Deflate();
        if (const Ref<VOKA_Damage> damage = vehicle->Damage()) {
            damage->deformingNow = true;
            damage->deformed = damage->repairNow = false;
            damage->MarkDamaged();
        }
    }
}
