#include "probes/vehicle/benches/VOKA_BehaviorTest.h"
#include "engine/core/Clock.h"
#include "engine/core/Node.h"
#include "engine/physics/Body.h"
#include "probes/OfferProbe.h"
#include "vehicle/core/VOKA.h"
#include "vehicle/core/VOKA_BehaviorType.h"
#include "vehicle/core/VOKA_CarController.h"
#include "vehicle/core/VOKA_Engine.h"
#include "vehicle/damage/VOKA_Damage.h"

void VOKA_BehaviorTest::ApplySpawnHygiene()
{
    if (!vehicle) return;
    if (const Ref<VOKA_Damage> damage = vehicle->Damage(); damage && disableDamageOnSpawn) damage->SetEnabled(false);
    if (const Ref<VOKA_Engine> engine = vehicle->Engine(); engine && disableEngineBrakingOnSpawn)
        engine->engineBraking = false;
}

float VOKA_BehaviorTest::Speed() const { return vehicle ? vehicle->absoluteSpeed() : 0; }
float VOKA_BehaviorTest::SlipAngle() const { return vehicle ? DriftAngle(*vehicle) : 0; }

const VOKA_BehaviorType* VOKA_BehaviorTest::ActiveBehavior() const
{
    return vehicle ? vehicle->GetVehicleBehaviorType() : nullptr;
}

std::string VOKA_BehaviorTest::GetActiveBehaviorName() const
{
    if (!vehicle) return "—";
    const VOKA_BehaviorType* behavior = ActiveBehavior();
    return behavior ? behavior->behaviorName : "(none)";
}

// ---- running a suite ----

void VOKA_BehaviorTest::RunSuite(Suite suite)
{
    if (testRunning) return;
    if (!vehicle) SpawnVehicle();
    if (!vehicle) return;
    testRunning = true;
    samples.clear();
    ApplySpawnHygiene();
    activeTestRoutine = Run(RunSuiteTests(suite));
}

Routine VOKA_BehaviorTest::RunSuiteTests(Suite suite)
{
    results.clear();
    const std::string preset = suite == Suite::Race ? racePresetName : driftPresetName;
    if (autoSwitchPresetPerSuite && !preset.empty()) {
        testStatus = "Switching to preset: " + preset;
        VOKA::SetBehavior(preset);
        co_await Seconds(0.5f);
    }
    for (int number = 1; number <= 5; number++) {
        if (number > 1) co_await Seconds(0.5f);
        co_await RunTest(suite, number);
    }
    ReleaseInputs();
    if (autoExportOnSuiteComplete) ExportReport(suite);
    testStatus = Text(suite) + " suite complete";
    testRunning = false;
}

Routine VOKA_BehaviorTest::RunTest(Suite suite, int number)
{
    using Test = Routine (VOKA_BehaviorTest::*)();
    using Bench = VOKA_BehaviorTest;
    static constexpr Test race[] = {&Bench::TestAccel_0_100, &Bench::TestBrake_100_0, &Bench::TestSkidpad,
                                    &Bench::TestSlalom, &Bench::TestThrottleOnCorner};
    static constexpr Test drift[] = {&Bench::TestDriftInitiate, &Bench::TestDriftSustain,
                                     &Bench::TestCounterSteerRecovery, &Bench::TestThrottleModulation,
                                     &Bench::TestTransitionSDrift};
    const Test test = (suite == Suite::Race ? race : drift)[number - 1]; // apart: GCC's sanitizer miscompiles it inline
    return (this->*test)();
}

void VOKA_BehaviorTest::StopActiveTest()
{
    activeTestRoutine.Stop(); // with the test that it waits for
    activeTestRoutine = {};
    ReleaseInputs();
    testStatus = "Stopped";
    testRunning = false;
}

VOKA_BehaviorTest::TestResult VOKA_BehaviorTest::MakeFailedResult(Suite suite, std::string testName,
                                                                  std::string summary, std::string detail)
{
    return {suite, std::move(testName), false, std::move(summary), std::move(detail)};
}

void VOKA_BehaviorTest::Finish(TestResult result, std::string status)
{
    results.push_back(std::move(result));
    testStatus = std::move(status);
}

// ---- measuring ----

VOKA_BehaviorTest::TestSample VOKA_BehaviorTest::TakeSample(double startTime) const
{
    TestSample sample{Measure()};
    sample.time = static_cast<float>(Clock::time - startTime);
    if (!vehicle) return sample;
    sample.position = vehicle->node->Position();
    sample.slipAngle = sample.driftAngle;
    sample.lateralG = sample.speed / 3.6f * vehicle->Rigid()->AngularVelocity().y / 9.81f;
    return sample;
}

const VOKA_BehaviorTest::TestSample& VOKA_BehaviorTest::Record(double startTime)
{
    return samples.emplace_back(TakeSample(startTime));
}

// ---- phases of the tests ----

Routine VOKA_BehaviorTest::Reset(std::string status)
{
    testStatus = std::move(status);
    PlaceVehicle(0.5f);
    co_await Seconds(0.5f);
}

Routine VOKA_BehaviorTest::AccelerateTo(float targetSpeedKmh, float timeoutSec)
{
    OverrideInputs(1, 0, 0, 0);
    for (const double deadline = Clock::time + timeoutSec; Speed() < targetSpeedKmh && Clock::time < deadline;)
        co_await NextFrame();
}

static const OfferProbe<VOKA_BehaviorTest> raceBench{
    "Race",
    [](VOKA_BehaviorTest& bench) { bench.RunSuite(VOKA_BehaviorTest::Suite::Race); },
    {.complete = "Race suite complete",
     .checks = {"Accel_0_100", "Brake_100_0", "Skidpad", "Slalom", "ThrottleOnCorner"}}};
static const OfferProbe<VOKA_BehaviorTest> driftBench{
    "Drift",
    [](VOKA_BehaviorTest& bench) { bench.RunSuite(VOKA_BehaviorTest::Suite::Drift); },
    {.complete = "Drift suite complete",
     .checks = {"DriftInitiate", "DriftSustain", "CounterSteerRecovery", "ThrottleModulation", "TransitionSDrift"}}};
