#include "vehicle/input_camera_hud/camera/VOKA_Exterior_Cameras.h"
#include "engine/core/Node.h"
#include "vehicle/input_camera_hud/camera/VOKA_HoodCamera.h"
#include "vehicle/input_camera_hud/camera/VOKA_WheelCamera.h"

Ref<VOKA_HoodCamera> VOKA_Exterior_Cameras::HoodCamera()
{
    return _hoodCamera ? _hoodCamera : _hoodCamera = node->InTree<VOKA_HoodCamera>(Which::All);
}
Ref<VOKA_WheelCamera> VOKA_Exterior_Cameras::WheelCamera()
{
    return _wheelCamera ? _wheelCamera : _wheelCamera = node->InTree<VOKA_WheelCamera>(Which::All);
}
