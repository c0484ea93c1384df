#include "vehicle/input_camera_hud/VOKA_MobileInputs.h"
#include "engine/core/Node.h"

Ref<VOKA_MobileInputs> VOKA_MobileInputs::Instance()
{
    static Ref<VOKA_MobileInputs> instance;
    return instance ? instance : instance = Any<VOKA_MobileInputs>();
}
