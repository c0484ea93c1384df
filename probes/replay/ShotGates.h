#pragma once
#include "probes/replay/CameraGates.h"

// Each shot puts the player's camera into its mode, allocates nothing and works in a clip too; the trackside shot gives
// way where it sees nothing; afterwards the camera is as it was.
class ShotGates : public CameraGates {
public:
    using CameraGates::CameraGates;

    Routine RunCameraGates(); // the whole section, from its drive on
    Routine RunCameraSessionGates();
    Routine RunCameraAllocGate(); // within a running replay
    Routine RunCameraClipModeGate();
    Routine RunCameraTvHandoverGate();

    void RemoveShell() { Remove(cameraShell); }
    void Restore();

private:
    struct Walk {
        bool shotsRight = true, sawReplayUnderRig = false, requiredAvailable = true;
        bool cycleSuppressed = false, focusOk = false;
        std::string shots, focus;
    };
    bool StartAndJudgeTvPlan(); // false: no replay runs, and both checks are recorded
    Routine ShowShot(Shot shot, Walk& walk);
    Routine TryCameraCycle(Walk& walk);
    Routine SwitchFocus(Walk& walk);

    // ShotGates_Clip.cpp
    struct Handover;
    void BuildShell(const VOKA_ReplayVehicleFrame& held);
    void ReadHandoverPlan(int64_t heldFrame, Handover& seen) const;
    Routine PickTvByHand(Handover& seen);
    Routine LeadAutoIntoTheShell(Handover& seen);

    Ref<Node> cameraShell;
    ChangedValues changed;
};
