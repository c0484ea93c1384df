#include "probes/replay/CameraDrive.h"
#include "engine/math/Rotation.h"
#include "probes/NewCube.h"
#include "probes/replay/Obstacles.h"
#include "probes/replay/ScriptedDriver.h"
#include "vehicle/core/VOKA.h"
#include "vehicle/replay/VOKA_ReplayCapture.h"

Routine CameraDrive::RecordCameraDrive()
{
    cameraClip.reset();
    if (!Ready()) co_return;
    if (!cameraSecondCar) SpawnSecondCar();
    Remove(probe.Gates<Obstacles>().dropBox);

    ScriptedDriver& driver = Driver();
    const auto speed = [&] { return Length(car->Rigid()->Velocity()); }; // m/s
    float peakSpeed = 0;
    {
        driver.TakeControl();
        driver.CountImpacts(true);
        const ScopeExit letGo([&] {
            driver.CountImpacts(false);
            driver.ReleaseControl();
        });
        for (const Timer timer; speed() > 0.5f && timer.Real() < 15;) {
            driver.SetHold();
            co_await NextStep();
        }
        co_await WaitOnBrakes(2);

        driver.liveImpacts = 0;
        if (!cameraWall) BuildWall();
        for (const Timer timer; driver.liveImpacts == 0 && timer.Within(8, 30);) {
            driver.SetInputs(1, 0, 0, 0);
            peakSpeed = std::max(peakSpeed, speed() * 3.6f);
            co_await NextStep();
        }
        co_await WaitOnBrakes(1.5f);
    }
    CaptureDrive(peakSpeed);
}

void CameraDrive::SpawnSecondCar()
{
    const Node& player = *car->node;
    const Vec3 beside = player.Position() + player.Right() * 12 + Vec3::Up() * 0.3f;
    cameraSecondCar = VOKA::SpawnVOK(PrototypeTemplate(), beside, player.Rotation(), false, false, true);
    if (cameraSecondCar) cameraSecondCar->node->name = "VOKA_ReplayProbe_SecondCar";
}

void CameraDrive::BuildWall()
{
    const Vec3 direction = probe.Gates<Obstacles>().FlatForward();
    cameraWall = NewCube("VOKA_ReplayProbe_CameraWall");
    cameraWall->SetLocalScale({8, 3, 1});
    cameraWall->SetPose(car->node->Position() + direction * 50 + Vec3::Up(), LookAlong(direction));
}

void CameraDrive::CaptureDrive(float peakSpeed)
{
    std::string error;
    cameraClip = director->CaptureClip("VOKA_ReplayProbe camera", error);
    const VOKA_ReplayCapture& capture = *director->Capture();
    const std::string clip = cameraClip ? Format("{0} frames, {1} vehicles, {2} events", cameraClip->frameCount,
                                                 cameraClip->VehicleCount(), cameraClip->events.size())
                                        : "none (" + error + ")";
    AddMetric("camera.drive",
              Format("impactsOnPlayer={0} peakSpeedBeforeWall={1:F1}km/h recordedSeconds={2:F1} playerSlot={3} "
                     "secondCarSlot={4} clip={5}",
                     Driver().liveImpacts, peakSpeed, director->RecordedSeconds(), capture.SlotOf(car),
                     cameraSecondCar ? Text(capture.SlotOf(cameraSecondCar)) : "none", clip));
}

void CameraDrive::RemoveCarAndWall()
{
    if (cameraSecondCar) cameraSecondCar->node->SetActive(false); // out of the recording at once
    Remove(cameraSecondCar);
    Remove(cameraWall);
}

void CameraDrive::Restore()
{
    RemoveCarAndWall();
    cameraClip.reset();
}
