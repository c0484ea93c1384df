#include "vehicle/input_camera_hud/touch/VOKA_UI_MobileDrag.h"
#include "vehicle/input_camera_hud/camera/VOKA_ShowroomCamera.h"

void VOKA_UI_MobileDrag::Created() { showroomCamera = Any<VOKA_ShowroomCamera>(Which::All); }
void VOKA_UI_MobileDrag::Drag(PointerEvent& event)
{
    if (showroomCamera) showroomCamera->OnDrag(event);
}
