#include "vehicle/core/VOKA_OtherAddons.h"
#include "traffic_ai/driver/VOKA_AI.h"
#include "vehicle/core/VOKA_FuelTank.h"
#include "vehicle/core/VOKA_Limiter.h"
#include "vehicle/core/VOKA_Nos.h"
#include "vehicle/core/VOKA_TrailerAttacher.h"
#include "vehicle/core/VOKA_TryGetComponentInChildren.h"
#include "vehicle/effects/VOKA_BodyTilt.h"
#include "vehicle/effects/VOKA_Exhausts.h"
#include "vehicle/effects/VOKA_Visual_Dashboard.h"
#include "vehicle/effects/VOKA_WheelBlur.h"
#include "vehicle/input_camera_hud/camera/VOKA_Exterior_Cameras.h"
#include "vehicle/replay/VOKA_Recorder.h"

template<class T> static Ref<T> Known(Ref<T>& addon, const Node& node)
{
    if (!addon) addon = VOKA_TryGetComponentInChildren::Get<T>(node);
    return addon;
}

Ref<VOKA_Nos> VOKA_OtherAddons::Nos() { return Known(_nos, *node); }
Ref<VOKA_Visual_Dashboard> VOKA_OtherAddons::Dashboard() { return Known(_dashboard, *node); }
Ref<VOKA_Exterior_Cameras> VOKA_OtherAddons::ExteriorCameras() { return Known(_exteriorCameras, *node); }
Ref<VOKA_Exhausts> VOKA_OtherAddons::Exhausts() { return Known(_exhausts, *node); }
Ref<VOKA_AI> VOKA_OtherAddons::AI() { return Known(_AI, *node); }
Ref<VOKA_Recorder> VOKA_OtherAddons::Recorder() { return Known(_recorder, *node); }
Ref<VOKA_TrailerAttacher> VOKA_OtherAddons::TrailAttacher() { return Known(_trailerAttacher, *node); }
Ref<VOKA_Limiter> VOKA_OtherAddons::Limiter() { return Known(_limiter, *node); }
Ref<VOKA_WheelBlur> VOKA_OtherAddons::WheelBlur() { return Known(_wheelBlur, *node); }
Ref<VOKA_FuelTank> VOKA_OtherAddons::FuelTank() { return Known(_fuelTank, *node); }
Ref<VOKA_BodyTilt> VOKA_OtherAddons::BodyTilt() { return Known(_bodyTilt, *node); }
