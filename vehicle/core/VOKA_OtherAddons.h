#pragma once
#include "vehicle/core/VOKA_Component.h"

class VOKA_AI;
class VOKA_BodyTilt;
class VOKA_Exhausts;
class VOKA_Exterior_Cameras;
class VOKA_FuelTank;
class VOKA_Limiter;
class VOKA_Nos;
class VOKA_Recorder;
class VOKA_TrailerAttacher;
class VOKA_Visual_Dashboard;
class VOKA_WheelBlur;

// Where the rest of the game finds a vehicle's optional modules. They sit on its direct children.
class VOKA_OtherAddons : public VOKA_Component {
public:
    static constexpr int executionOrder = -5;

    // Each is looked up again while it is missing.
    Ref<VOKA_Nos> Nos();
    Ref<VOKA_Visual_Dashboard> Dashboard();
    Ref<VOKA_Exterior_Cameras> ExteriorCameras();
    Ref<VOKA_Exhausts> Exhausts();
    Ref<VOKA_AI> AI();
    Ref<VOKA_Recorder> Recorder();
    Ref<VOKA_TrailerAttacher> TrailAttacher();
    Ref<VOKA_Limiter> Limiter();
    Ref<VOKA_WheelBlur> WheelBlur();
    Ref<VOKA_FuelTank> FuelTank();
    Ref<VOKA_BodyTilt> BodyTilt();

    Ref<VOKA_Nos> _nos;
    Ref<VOKA_Visual_Dashboard> _dashboard;
    Ref<VOKA_Exterior_Cameras> _exteriorCameras;
    Ref<VOKA_Exhausts> _exhausts;
    Ref<VOKA_AI> _AI;
    Ref<VOKA_Recorder> _recorder;
    Ref<VOKA_TrailerAttacher> _trailerAttacher;
    Ref<VOKA_Limiter> _limiter;
    Ref<VOKA_WheelBlur> _wheelBlur;
    Ref<VOKA_FuelTank> _fuelTank;
    Ref<VOKA_BodyTilt> _bodyTilt;

    FIELDS(VOKA_Component)
};
