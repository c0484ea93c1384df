#include "vehicle/input_camera_hud/hud/VOKA_UIComponent.h"
#include "vehicle/core/VOKA_SceneManager.h"

Ref<VOKA_CarController> VOKA_UIComponent::PlayerVehicle()
{
    const Ref<VOKA_SceneManager> manager = VOKASceneManager();
    return manager ? manager->activePlayerVehicle : nullptr;
}

void VOKA_UIComponent::Show(Ref<Node> object, bool on)
{
    if (object && object->OwnActive() != on) object->SetActive(on);
}
