#pragma once
#include "probes/replay/ReplayGates.h"

// A replay opens with the damage that the car had at the window's start, and copes when that is no longer known.
class DamageBaseGates : public ReplayGates {
public:
    using ReplayGates::ReplayGates;

    Routine RunDamageBaseGate();
    Routine RunTrimTerminatesGate();
    void RunSnapshotBaseBoundGate();
    void Restore();

private:
    void OnTrimCollision(Vehicle vehicle, const Contact& collision);
    bool HasEvictedSnapshot(int64_t frame) const;

    bool trimArmed = false, trimCalled = false;
    StartResult trimResult = StartResult::Started;
    float trimCallMs = 0, trimWindowSeconds = -1;
    std::string trimMessage;
    int64_t trimEventFrame = -1;
    ChangedValues trimmedBudget;
};
