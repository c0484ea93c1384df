#pragma once
#include "probes/replay/AllocationMeter.h"
#include "probes/replay/SeveralCars.h"

// What a playing replay must not leave behind: skid marks on the road, and memory taken in a step, a frame or a cut.
class PlayingGates : public SeveralCarsGates {
public:
    using SeveralCarsGates::SeveralCarsGates;

    Routine RunSkidmarkGate();
    Routine RunPlayingAllocGate();

private:
    struct SkidRun {                       // one slide and its replay
        int64_t start = 0, end = 0;        // frames
        int64_t liveMarks = 0, marks = -1; // sections drawn live and in the replay
        int lodLevel = -1;
        std::string drawSkid = "n/a"; // of each wheel before the replay
        StartResult result = StartResult::Failed;
        bool restored = false;

        bool Holds() const { return liveMarks > 0 && result == StartResult::Started && marks == 0 && restored; }
    };
    static int64_t CountSkidmarks();
    std::string DrawSkidFlags() const; // "1" or "0" for each wheel
    Routine SkidDrive(SkidRun& run);
    Routine ReplaySpanCountingMarks(SkidRun& run);

    // PlayingGates_Allocation.cpp
    struct Costs;
    Routine Cruise();
    Routine MeasureSteps(Costs& costs);
    Routine MeasureCuts(Costs& costs);
    Routine MeasureEntries(VOKA_ReplayDirector::ReplayShot a, VOKA_ReplayDirector::ReplayShot b, int64_t& least);
    void JudgeCosts(const AllocationMeter& meter, const Costs& costs);
};
