#include "vehicle/customization/VOKA_VehicleUpgrade_Speed.h"
#include "vehicle/core/VOKA_CarController.h"
#include "vehicle/core/VOKA_Engine.h"

void VOKA_VehicleUpgrade_Speed::UpdateStats()
{
    if (!CarController() || !CarController()->Engine())
        return Fail("Engine couldn't found in the vehicle. VOKA_VehicleUpgrade_Speed needs it to upgrade the speed "
                    "level");
    VOKA_Engine& engine = *CarController()->Engine();
    Remember(defMaxSpeed, engine.maximumSpeed);
    engine.maximumSpeed = Upgraded(defMaxSpeed, efficiency);
    engine.UpdateMaximumSpeed(); // the final drives follow
}

void VOKA_VehicleUpgrade_Speed::Restore()
{
    _speedLevel = 0;
    UpdateStats();
}
