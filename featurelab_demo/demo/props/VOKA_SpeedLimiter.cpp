#include "featurelab_demo/demo/props/VOKA_SpeedLimiter.h"
#include "featurelab_demo/demo/props/VehicleOf.h"

void VOKA_SpeedLimiter::TriggerStayed(Ref<Collider> other)
{
    constexpr float dampingPerKmh = 0.02f;
    const Ref<VOKA_CarController> vehicle = VehicleOf(other);
    if (!vehicle) return;
    if (defaultDrag == -1) defaultDrag = vehicle->Rigid()->LinearDamping();
    vehicle->Rigid()->SetLinearDamping(vehicle->absoluteSpeed() * dampingPerKmh);
}

void VOKA_SpeedLimiter::TriggerLeft(Ref<Collider> other)
{
    const Ref<VOKA_CarController> vehicle = VehicleOf(other);
    if (vehicle && defaultDrag != -1) vehicle->Rigid()->SetLinearDamping(defaultDrag);
}
