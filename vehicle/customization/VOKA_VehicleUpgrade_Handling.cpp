#include "vehicle/customization/VOKA_VehicleUpgrade_Handling.h"
#include "vehicle/core/VOKA_CarController.h"
#include "vehicle/core/VOKA_Stability.h"

bool VOKA_VehicleUpgrade_Handling::HasStability()
{
    if (CarController() && CarController()->Stability()) return true;
    Fail("Stability component couldn't found in the vehicle. VOKA_VehicleUpgrade_Handling needs it to upgrade "
         "handling.");
    return false;
}

void VOKA_VehicleUpgrade_Handling::UpdateStats()
{
    if (!HasStability()) return;
    VOKA_Stability& aids = *CarController()->Stability();
    Remember(defHandling, aids.tractionHelperStrength);
    Remember(defSteerHelper, aids.steerHelperStrength);
    aids.steerHelperStrength = Upgraded(defSteerHelper, efficiency);
    aids.tractionHelperStrength = Upgraded(defHandling, efficiency);
}

void VOKA_VehicleUpgrade_Handling::Restore()
{
    _handlingLevel = 0;
    UpdateStats();
}

void VOKA_VehicleUpgrade_Handling::Frame() { HasStability(); }
