#include "vehicle/customization/VOKA_VehicleUpgrade_Brake.h"
#include "vehicle/core/VOKA_Axle.h"
#include "vehicle/core/VOKA_Axles.h"
#include "vehicle/core/VOKA_CarController.h"

bool VOKA_VehicleUpgrade_Brake::HasAxles()
{
    const Ref<VOKA_Axles> axles = CarController() ? CarController()->AxleManager() : nullptr;
    if (axles && !axles->Axles().empty()) return true;
    Fail("Axles couldn't found in your vehicle. VOKA_VehicleUpgrade_Brake needs it to upgrade the brake level.");
    return false;
}

void VOKA_VehicleUpgrade_Brake::RememberOwn()
{
    const Ref<VOKA_Axle> front = CarController()->FrontAxle(); // none with a single axle
    Remember(defBrake, (front ? front : CarController()->AxleManager()->Axles().front())->maxBrakeTorque);
}

void VOKA_VehicleUpgrade_Brake::UpdateStats()
{
    if (!HasAxles()) return;
    RememberOwn();
    for (const Ref<VOKA_Axle>& axle : CarController()->AxleManager()->Axles())
        if (axle) axle->maxBrakeTorque = Upgraded(defBrake, efficiency);
}

void VOKA_VehicleUpgrade_Brake::Restore()
{
    _brakeLevel = 0;
    if (!HasAxles()) return;
    RememberOwn();
    for (const Ref<VOKA_Axle>& axle : {CarController()->FrontAxle(), CarController()->RearAxle()})
        if (axle) axle->maxBrakeTorque = defBrake;
}
