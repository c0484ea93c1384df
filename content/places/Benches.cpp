// The driving benches to work by hand, each on the test field.
#include "content/places/Places.h"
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
    return NewNode("Bench")->Add<Bench>();
}

void BuildBehaviorBench() { BuildBench<VOKA_BehaviorTest>(); }
// The Touring: with the little lock that the driver's aids allow at speed, only its front tyres let go first.
void BuildAidsBench() { BuildBench<VOKA_StabilityTest>()->selectedVehicleIndex = 4; }
void BuildStabilityProgrammeBench() { BuildBench<VOKA_ESPDetailedTest>(); }
