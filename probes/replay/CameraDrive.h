#pragma once
#include "probes/replay/ReplayGates.h"
#include "vehicle/replay/VOKA_ReplayClip.h"

// The recording that the camera and panel gates look at: full throttle into a wall, with a second car parked beside the
// start. All of it stays for later gates.
class CameraDrive : public ReplayGates {
public:
    using ReplayGates::ReplayGates;

    Vehicle cameraSecondCar;
    Ref<Node> cameraWall;
    std::unique_ptr<VOKA_ReplayClip> cameraClip; // none when the drive did not run or could not be captured

    Routine RecordCameraDrive();
    void RemoveCarAndWall();
    void Restore();

private:
    void SpawnSecondCar();
    void BuildWall();
    void CaptureDrive(float peakSpeed);
};
