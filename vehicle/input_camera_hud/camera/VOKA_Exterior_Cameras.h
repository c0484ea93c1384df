#pragma once
#include "vehicle/core/VOKA_Component.h"

class VOKA_HoodCamera;
class VOKA_WheelCamera;

// Holds the camera mounts on a vehicle.
class VOKA_Exterior_Cameras : public VOKA_Component {
public:
    Ref<VOKA_HoodCamera> HoodCamera(); // found on the first read
    Ref<VOKA_WheelCamera> WheelCamera();

    FIELDS(VOKA_Component)

private:
    Ref<VOKA_HoodCamera> _hoodCamera;
    Ref<VOKA_WheelCamera> _wheelCamera;
};
