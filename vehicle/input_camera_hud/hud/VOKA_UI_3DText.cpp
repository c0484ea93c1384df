#include "vehicle/input_camera_hud/hud/VOKA_UI_3DText.h"
#include "engine/render/Camera.h"

void VOKA_UI_3DText::AfterFrame()
{
    if (const Ref<Camera> camera = Camera::Main()) node->SetRotation(camera->node->Rotation());
}
