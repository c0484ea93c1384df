#pragma once
#include "probes/replay/ReplayGates.h"

class VOKA_FuelTank;
class VOKA_WheelCollider;

// What the end of a replay gives back to the live game, and what it leaves alone.
class RestoreGates : public ReplayGates {
public:
    using ReplayGates::ReplayGates;

    Routine RunFixRoundGates(); // five ways in which entering or leaving a replay could harm the live world

    // Time and sound, when photo mode was entered during the replay
    Routine RunPhotoModeTimeScaleGate();
    Routine RunPhotoModeInactiveHostGate();

    // The car
    Routine RunMidShiftGate();
    Routine RunRestoreFidelityGate();
    Routine RunRestoreEmptyLatchesGate();
    Routine RunRestoreDetachedWheelGate();
    Routine RunWheelDebrisPrunedGate();

    void Restore();

private:
    struct MidShift;
    Routine MidShiftRun(int startGear, int target, float wait, bool withReplay, MidShift& run);
    Routine ReplayTheShift(float wait, MidShift& run);

    struct Drain;
    Routine DrainTank(Ref<VOKA_FuelTank> tank, bool engineWasRunning, Drain& drain);
    void OnFuelEmpty(Vehicle vehicle) { fuelFired += vehicle == car; }
    Ref<VOKA_WheelCollider> LosableWheel() const; // none while a replay runs, or without a damage module

    Ref<Node> probePhotoModeHost;
    int fuelFired = 0;
};
