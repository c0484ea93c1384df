#include "featurelab_demo/demo/props/VOKA_GasStation.h"
#include "engine/core/Clock.h"
#include "featurelab_demo/demo/props/VehicleOf.h"
#include "vehicle/core/VOKA_FuelTank.h"
#include "vehicle/core/VOKA_OtherAddons.h"
#include "vehicle/damage/VOKA_Damage.h"

void VOKA_GasStation::TriggerStayed(Ref<Collider> other)
{
    const Ref<VOKA_CarController> vehicle = VehicleOf(other);
    if (!vehicle || !vehicle->OtherAddonsManager() || !vehicle->Damage()) return;
    const Ref<VOKA_FuelTank> tank = vehicle->OtherAddonsManager()->FuelTank();
    if (!tank) return;

    if (std::exchange(servedAt, Clock::physicsTime) != Clock::physicsTime) served.clear();
    if (std::ranges::find(served, vehicle) != served.end()) return;
    served.push_back(vehicle);
    tank->Refill(refillSpeed);
}
