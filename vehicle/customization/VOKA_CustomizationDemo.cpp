#include "vehicle/customization/VOKA_CustomizationDemo.h"
#include "engine/core/Node.h"
#include "vehicle/core/VOKA.h"
#include "vehicle/core/VOKA_CarController.h"
#include "vehicle/input_camera_hud/camera/VOKA_Camera.h"
#include "vehicle/input_camera_hud/camera/VOKA_ShowroomCamera.h"

Ref<VOKA_CustomizationDemo> VOKA_CustomizationDemo::Instance()
{
    static Ref<VOKA_CustomizationDemo> instance;
    return instance ? instance : instance = Any<VOKA_CustomizationDemo>();
}

void VOKA_CustomizationDemo::EnableCustomization(Ref<VOKA_CarController> car)
{
    vehicle = car;
    if (playerCamera) playerCamera->node->SetActive(false);
    if (showroomCamera) {
        showroomCamera->target = car ? car->node : nullptr;
        showroomCamera->node->SetActive(true);
    }
    if (location) VOKA::Transport(car, location->Position(), location->Rotation());
    VOKA::SetControl(car, false);
    if (modificationCanvas) modificationCanvas->SetActive(true);
}

void VOKA_CustomizationDemo::DisableCustomization()
{
    if (showroomCamera) showroomCamera->node->SetActive(false);
    if (playerCamera) playerCamera->node->SetActive(true);
    if (modificationCanvas) modificationCanvas->SetActive(false);
    if (vehicle) VOKA::SetControl(vehicle, true);
    vehicle = {};
}
