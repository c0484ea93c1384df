#include "vehicle/customization/VOKA_VehicleUpgrade_Speed.h"
#include "vehicle/core/VOKA_CarController.h"
#include "vehicle/core/VOKA_Engine.h"
#include "vehicle/core/VOKA_Gearbox.h"

void VOKA_VehicleUpgrade_Speed::UpdateStats()
{
    if (!CarController() || !CarController()->Engine())
        return Fail("Engine couldn't found in the vehicle. VOKA_VehicleUpgrade_Speed needs it to upgrade the speed "
                    "level");
    VOKA_Engine& engine = *CarController()->Engine();
    Remember(defMaxSpeed, engine.maximumSpeed);
    engine.maximumSpeed = Upgraded(defMaxSpeed, efficiency);
    LengthenUpperGears(engine.maximumSpeed / defMaxSpeed);
    engine.UpdateMaximumSpeed(); // the final drives follow
}

// The final drives lengthen all gears alike, which would cost the lower ones their pull.
void VOKA_VehicleUpgrade_Speed::LengthenUpperGears(float longer)
{
    const Ref<VOKA_Gearbox> gearbox = CarController()->Gearbox();
    if (!gearbox || gearbox->gearRatios.size() < 2) return;
    std::vector<float>& ratios = gearbox->gearRatios;
    if (defRatios.size() != ratios.size()) defRatios = ratios;
    for (size_t i = 0; i < ratios.size(); ++i)
        ratios[i] = defRatios[i] * Lerp(longer, 1, float(i) / float(ratios.size() - 1));
}

void VOKA_VehicleUpgrade_Speed::Restore()
{
    _speedLevel = 0;
    UpdateStats();
}
