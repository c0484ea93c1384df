#include "vehicle/input_camera_hud/camera/VOKA_CinematicCamera.h"
#include "engine/core/Clock.h"
#include "engine/math/Rotation.h"
#include "vehicle/core/VOKA_CarController.h"
#include "vehicle/core/VOKA_SceneManager.h"
#include "vehicle/input_camera_hud/camera/VOKA_Camera.h"

Ref<Node> VOKA_CinematicCamera::Pivot()
{
    if (!pivot) pivot = node->ChildNamed("Pivot");
    return pivot ? pivot : pivot = NewNode("Pivot", node);
}

void VOKA_CinematicCamera::Frame()
{
    Ref<VOKA_Camera> camera = VOKASceneManager()->activePlayerCamera;
    if (!camera || !camera->cameraTarget.playerVehicle) return;
    Ref<Node> vehicle = camera->cameraTarget.playerVehicle->node;
    const Vec3 own = node->Angles();
    const Quat facing = Euler(own.x, vehicle->Angles().y + 180, own.z);
    node->SetRotation(Slerp(node->Rotation(), facing, 3 * Clock::deltaTime));
    targetPosition = vehicle->Position() - node->Forward() * 10;
    node->SetPosition(targetPosition);
}
