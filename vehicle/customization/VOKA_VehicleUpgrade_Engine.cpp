#include "vehicle/customization/VOKA_VehicleUpgrade_Engine.h"
#include "vehicle/core/VOKA_CarController.h"
#include "vehicle/core/VOKA_Engine.h"

bool VOKA_VehicleUpgrade_Engine::HasEngine()
{
    if (CarController() && CarController()->Engine()) return true;
    Fail("Engine couldn't found in the vehicle. VOKA_VehicleUpgrade_Engine needs it to upgrade the engine level");
    return false;
}

void VOKA_VehicleUpgrade_Engine::UpdateStats()
{
    if (!HasEngine()) return;
    float& torque = CarController()->Engine()->maximumTorqueAsNM;
    Remember(defEngine, torque);
    torque = Upgraded(defEngine, efficiency);
}

void VOKA_VehicleUpgrade_Engine::Restore()
{
    _engineLevel = 0;
    UpdateStats();
}

void VOKA_VehicleUpgrade_Engine::Frame() { HasEngine(); }
