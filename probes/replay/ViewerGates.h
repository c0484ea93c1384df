#pragma once
#include "probes/replay/ReplayGates.h"

class VOKA_Camera;

// Small things that a viewer would notice at once: a window that opens on no car, a pinch that is dead, a camera that
// stands still while he scrubs.
class ViewerGates : public ReplayGates {
public:
    using ReplayGates::ReplayGates;

    Routine RunPlayerRestartWindowGate();
    void RunDragSurfacePinchGate();
    void RunDragSurfacePinchRecoveryGate();
    Routine RunCameraPausedScrubGate();

private:
    struct Headings {
        float car = 0, camera = 0; // degrees
    };
    Routine DriveBankedTurn();
    Routine ScrubTo(float seconds, Ref<VOKA_Camera> cam, Headings& seen);
    void SnapHome();
};
