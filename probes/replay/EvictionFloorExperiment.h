#pragma once
#include "probes/replay/ReplayGates.h"

// With a budget smaller than one damage snapshot, a car's newest one is kept all the same, and the replay uses it.
class EvictionFloorExperiment : public ReplayGates {
public:
    using ReplayGates::ReplayGates;

    Routine RunEvictionFloorExperimentRoutine();

private:
    struct Impact {
        bool damaged = false, retained = false, floorWarned = false;
        int snapshotId = -1;
    };
    Routine CrashTwice();
    Routine Crash(bool keepWall, Impact& impact);
};
