#include "featurelab_demo/demo/VOKA_UI_APITest.h"
#include "engine/render/Camera.h"
#include "vehicle/core/VOKA.h"
#include "vehicle/core/VOKA_CarController.h"

void VOKA_UI_APITest::SpawnVOK()
{
    const Node& camera = *Camera::Main()->node;
    spawnedVehicle = VOKA::SpawnVOK(spawnableVehicle, camera.Position(), camera.Rotation(), false, false, false);
}

void VOKA_UI_APITest::Register(bool on)
{
    if (!spawnedVehicle) return;
    if (on) VOKA::RegisterPlayerVehicle(spawnedVehicle, false);
    else VOKA::DeRegisterPlayerVehicle();
}

void VOKA_UI_APITest::SetCanControl(bool on)
{
    if (spawnedVehicle) VOKA::SetControl(spawnedVehicle, on);
}

void VOKA_UI_APITest::SetEngine(bool on)
{
    if (spawnedVehicle) VOKA::SetEngine(spawnedVehicle, on);
}
