#pragma once
#include "engine/core/Routine.h"
#include "vehicle/core/VOKA_Component.h"

// Mount of the hood view. Its object may carry a joint and a body, so that the view sways with the car.
class VOKA_HoodCamera : public VOKA_Component {
public:
    void FixShake();   // the rig has just been put on this mount
    void CheckJoint(); // a joint that holds nothing is tied to the vehicle, or removed with its body

    void Started() override;
    void SetDefaults() override;

    FIELDS(VOKA_Component)

private:
    Routine SwitchInterpolationOff();
};
