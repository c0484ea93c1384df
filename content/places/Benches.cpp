// The driving benches to work by hand, each on the test field.
#include "content/places/Places.h"
#include "content/screens/ReplayLine.h"
#include "engine/core/Node.h"
#include "featurelab_demo/demo/BenchExit.h"
#include "featurelab_demo/demo/PlayerStart.h"
#include "probes/vehicle/benches/VOKA_BehaviorTest.h"
#include "probes/vehicle/benches/VOKA_ESPDetailedTest.h"
#include "probes/vehicle/benches/VOKA_StabilityTest.h"

template<class Bench> static Ref<Bench> BuildBench()
{
    BuildBareTestField();
    DestroyNow(Any<PlayerStart>(Which::All)); // the bench brings the car
    NewNode("Exit")->Add<BenchExit>();
    AddReplayLine();
    return NewNode("Bench")->Add<Bench>();
}

void BuildBehaviorBench() { BuildBench<VOKA_BehaviorTest>(); }
void BuildAidsBench() { BuildBench<VOKA_StabilityTest>(); }
void BuildStabilityProgrammeBench() { BuildBench<VOKA_ESPDetailedTest>(); }
