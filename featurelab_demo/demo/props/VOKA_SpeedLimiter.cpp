#include "featurelab_demo/demo/props/VOKA_SpeedLimiter.h"
#include "featurelab_demo/demo/props/VehicleOf.h"

#include <algorithm>

void VOKA_SpeedLimiter::TriggerStayed(Ref<Collider> other)
{
    constexpr float dampingPerKmh = 0.02f;
    const Ref<VOKA_CarController> vehicle = VehicleOf(other);
    if (!vehicle) return;
    if (defaultDrag == -1) defaultDrag = vehicle->Rigid()->LinearDamping();
    vehicle->Rigid()->SetLinearDamping(vehicle->absoluteSpeed() * dampingPerKmh);
    if (std::ranges::find(held, vehicle) == held.end()) held.push_back(vehicle);
}

void VOKA_SpeedLimiter::TriggerLeft(Ref<Collider> other) { Release(VehicleOf(other)); }

// A vehicle that is switched off in here never leaves, and would take its damping to wherever it comes back.
void VOKA_SpeedLimiter::PhysicsStep()
{
    for (size_t i = held.size(); i-- > 0;)
        if (!held[i]) held.erase(held.begin() + ptrdiff_t(i));
        else if (!held[i]->node->ActiveInTree()) Release(held[i]);
}

void VOKA_SpeedLimiter::Release(Ref<VOKA_CarController> vehicle)
{
    if (!vehicle || defaultDrag == -1) return;
    vehicle->Rigid()->SetLinearDamping(defaultDrag);
    std::erase(held, vehicle);
}
