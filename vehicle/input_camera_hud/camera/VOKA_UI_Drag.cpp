#include "vehicle/input_camera_hud/camera/VOKA_UI_Drag.h"
#include "vehicle/core/VOKA_SceneManager.h"
#include "vehicle/input_camera_hud/camera/VOKA_Camera.h"

void VOKA_UI_Drag::Drag(PointerEvent& event)
{
    const Ref<VOKA_Camera> camera = VOKASceneManager()->activePlayerCamera;
    if (!camera) return;
    camera->OnDrag(event);
    camera->orbitHolding = true;
}

void VOKA_UI_Drag::EndDrag(PointerEvent&)
{
    if (const Ref<VOKA_Camera> camera = VOKASceneManager()->activePlayerCamera) camera->orbitHolding = false;
}
