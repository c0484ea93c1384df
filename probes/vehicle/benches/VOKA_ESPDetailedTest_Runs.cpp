// The eight manoeuvres. Each ends with its verdict in the list of results.
#include "engine/core/Clock.h"
#include "engine/core/Node.h"
#include "engine/core/NumberText.h"
#include "engine/physics/Body.h"
#include "probes/vehicle/benches/VOKA_ESPDetailedTest.h"
#include "vehicle/core/VOKA_Axle.h"
#include "vehicle/core/VOKA_CarController.h"
#include <algorithm>
#include <cmath>

using ESPMode = VOKA_Stability::ESPMode;

bool VOKA_ESPDetailedTest::ReadyToTest()
{
    if (!vehicle) return false;
    if (!Stability()) testStatus = "Vehicle has no Stability component";
    return bool(Stability());
}

void VOKA_ESPDetailedTest::RunTest(DetailedTestType type)
{
    if (!testRunning && !vehicle) SpawnVehicle();
    if (testRunning || !ReadyToTest()) return;
    testRunning = true;
    samples.clear();
    SaveStabilitySettings();
    currentTest = Run(Test(type));
}

void VOKA_ESPDetailedTest::RunAllTests()
{
    if (testRunning || !ReadyToTest()) return; // without a car each test would fail at once
    testRunning = true;
    SaveStabilitySettings();
    currentTest = Run(RunAllSequential());
}

Routine VOKA_ESPDetailedTest::RunAllSequential()
{
    results.clear();
    constexpr int last = static_cast<int>(DetailedTestType::LiftOffOversteer);
    for (int type = 0; type <= last; type++) {
        if (type > 0) co_await Seconds(0.75f);
        testRunning = true; // each test clears it
        co_await Run(Test(static_cast<DetailedTestType>(type)));
    }
    testStatus = "All detailed ESP tests complete";
    testRunning = false;
}

void VOKA_ESPDetailedTest::StopCurrentTest()
{
    currentTest.Stop();
    currentTest = {};
    ReleaseInputs();
    RestoreStabilitySettings();
    testStatus = "Stopped";
    testRunning = false;
}

Routine VOKA_ESPDetailedTest::Test(DetailedTestType type)
{
    switch (type) {
    case DetailedTestType::Hysteresis: return TestHysteresis();
    case DetailedTestType::SideslipSpinRisk: return TestSideslipSpinRisk();
    case DetailedTestType::SportVsNormal: return TestSportVsNormal();
    case DetailedTestType::PreserveSpeed: return TestPreserveSpeed();
    case DetailedTestType::SpinRecovery: return TestSpinRecovery();
    case DetailedTestType::MooseTest: return TestMoose();
    case DetailedTestType::Skidpad: return TestSkidpad();
    case DetailedTestType::LiftOffOversteer: return TestLiftOffOversteer();
    }
    return {};
}

void VOKA_ESPDetailedTest::Complete(std::string_view name, std::string_view fileLabel)
{
    RestoreStabilitySettings();
    testStatus = std::string(name) + ": Complete";
    testRunning = false;
    if (autoExportCsvOnTestComplete) ExportSamplesCSV(fileLabel);
}

// ---- phases ----

Routine VOKA_ESPDetailedTest::Approach(std::string name, float kmh, float timeoutSeconds, std::string how)
{
    testStatus = name + ": Reset";
    ResetVehicle();
    co_await Seconds(0.5f);
    testStatus = Format("{0}: {1} to {2:F0} km/h", name, how, kmh);
    co_await Run(AccelerateTo(kmh, 1, timeoutSeconds));
}

Routine VOKA_ESPDetailedTest::AccelerateTo(float kmh, float throttle, float timeoutSeconds)
{
    OverrideInputs(throttle, 0, 0, 0);
    for (const double deadline = Clock::time + timeoutSeconds;
         vehicle->absoluteSpeed() < kmh && Clock::time < deadline;)
        co_await NextFrame();
}

Routine VOKA_ESPDetailedTest::Measure(float seconds, Inputs inputs)
{
    for (const double end = Clock::time + seconds; Clock::time < end;) {
        OverrideInputs(inputs.throttle, inputs.brake, inputs.steer, inputs.handbrake);
        samples.push_back(TakeSample());
        co_await NextPhysicsStep();
    }
}

Routine VOKA_ESPDetailedTest::Hold(float seconds, Inputs inputs)
{
    OverrideInputs(inputs.throttle, inputs.brake, inputs.steer, inputs.handbrake);
    for (const double end = Clock::time + seconds; Clock::time < end;) co_await NextPhysicsStep();
}

// ---- measures of a run ----

static int CountEspOn(std::span<const ESPSample> samples)
{
    return static_cast<int>(std::ranges::count_if(samples, &ESPSample::espEngaged));
}

static std::string GetSpeedRangeString(std::span<const ESPSample> samples)
{
    if (samples.empty()) return "no samples";
    const auto [slowest, fastest] = std::ranges::minmax(samples, {}, &ESPSample::speed);
    return Format("{0:F0}-{1:F0} km/h", slowest.speed, fastest.speed);
}

static float ComputeCorneringSpeedRetention(std::span<const ESPSample> samples) // km/h in the last half second
{
    float sum = 0, count = 0;
    for (const ESPSample& s : samples)
        if (samples.back().time - s.time <= 0.5f) sum += s.speed, count++;
    return count > 0 ? sum / count : 0;
}

// ---- manoeuvres; inputs are throttle, brake, steer, handbrake ----

Routine VOKA_ESPDetailedTest::TestHysteresis()
{
    Stability()->espMode = ESPMode::Normal;
    Stability()->preserveSpeedFactor = 0;
    co_await Approach("Hysteresis", 65, 15);

    testStatus = "Hysteresis: Cycle corners";
    samples.clear();
    for (int cycle = 0; cycle < 4; cycle++) {
        co_await Measure(0.6f, {0.6f, 0, 0.55f, 0});
        co_await Measure(1.5f, {0.15f, 0, 0, 0});
    }
    ReleaseInputs();
    const Ref<VOKA_Stability> s = Stability();
    results.push_back(
        EvaluateHysteresis(samples, {s->espDeadband, s->espDeactivationDeadband, s->espMinInterventionTime}));
    Complete("Hysteresis", "hysteresis");
}

Routine VOKA_ESPDetailedTest::TestSideslipSpinRisk()
{
    Stability()->espMode = ESPMode::Normal;
    co_await Approach("Sideslip", 80, 18);

    testStatus = "Sideslip: Pulse";
    co_await Hold(0.18f, {1, 0, 0.5f, 1});
    samples.clear();
    co_await Measure(2.5f, {0.9f, 0, 0.5f, 0});
    ReleaseInputs();
    results.push_back(EvaluateSideslipSpinRisk(samples, Stability()->sideslipMaxAngle));
    Complete("Sideslip", "sideslip_spin_risk");
}

void VOKA_ESPDetailedTest::ForgetResults(DetailedTestType type)
{
    std::erase_if(results, [&](const TestResult& result) { return result.type == type; });
}

// The inputs stay applied after the two tests that compare two runs.
Routine VOKA_ESPDetailedTest::TestSportVsNormal()
{
    ForgetResults(DetailedTestType::SportVsNormal);
    Stability()->espMode = ESPMode::Normal;
    co_await Run(SportVsNormalRun("Normal"));
    const SportRun normal = CountSportVsNormalMetrics();
    co_await Seconds(0.75f);

    Stability()->espMode = ESPMode::Sport;
    co_await Run(SportVsNormalRun("Sport"));
    results.push_back(EvaluateSportVsNormal(normal, CountSportVsNormalMetrics()));
    Complete("Sport vs Normal", "sport_vs_normal");
}

Routine VOKA_ESPDetailedTest::SportVsNormalRun(std::string label)
{
    const std::string name = "Sport/Normal [" + label + "]";
    co_await Approach(name, 80, 18);
    testStatus = name + ": Provoke";
    samples.clear();
    co_await Measure(3.5f, {1, 0, 0.6f, 0});
}

VOKA_ESPDetailedTest::SportRun VOKA_ESPDetailedTest::CountSportVsNormalMetrics()
{
    const bool front = vehicle->FrontAxle() && vehicle->FrontAxle()->isPower;
    const bool rear = vehicle->RearAxle() && vehicle->RearAxle()->isPower;
    SportRun run{.espOnCount = CountEspOn(samples), .speedRange = GetSpeedRangeString(samples)};
    for (const Sample& s : samples) {
        run.maxBrakeObserved = std::max(run.maxBrakeObserved, s.maxBrakeNm);
        if (!s.espEngaged || s.throttleInput < 0.5f || (!front && !rear)) continue;
        float motor = 0; // N·m, mean of the driven wheels
        if (front) motor += std::fabs(s.frontLeftMotor) + std::fabs(s.frontRightMotor);
        if (rear) motor += std::fabs(s.rearLeftMotor) + std::fabs(s.rearRightMotor);
        run.motorCutCount += motor / (front && rear ? 4.f : 2.f) < 50;
    }
    return run;
}

Routine VOKA_ESPDetailedTest::TestPreserveSpeed()
{
    ForgetResults(DetailedTestType::PreserveSpeed);
    Stability()->espMode = ESPMode::Normal;
    Stability()->preserveSpeedFactor = 0;
    co_await Run(PreserveSpeedRun("factor=0"));
    const PreserveRun without = MeasurePreserveRun();
    co_await Seconds(0.75f);

    Stability()->preserveSpeedFactor = 1;
    co_await Run(PreserveSpeedRun("factor=1"));
    results.push_back(EvaluatePreserveSpeed(without, MeasurePreserveRun()));
    Complete("PreserveSpeed", "preserve_speed");
}

Routine VOKA_ESPDetailedTest::PreserveSpeedRun(std::string label)
{
    const std::string name = "PreserveSpeed [" + label + "]";
    co_await Approach(name, 80, 18);
    _preserveRunStartSpeed = vehicle->absoluteSpeed();
    testStatus = name + ": Sustained corner";
    samples.clear();
    co_await Measure(3.5f, {0.8f, 0, 0.55f, 0});
}

VOKA_ESPDetailedTest::PreserveRun VOKA_ESPDetailedTest::MeasurePreserveRun() const
{
    return {_preserveRunStartSpeed, ComputeCorneringSpeedRetention(samples), CountEspOn(samples)};
}

Routine VOKA_ESPDetailedTest::TestSpinRecovery()
{
    Stability()->espMode = ESPMode::Normal;
    Stability()->preserveSpeedFactor = 0;
    co_await Approach("SpinRecovery", 60, 15);

    testStatus = "SpinRecovery: Sustain left yaw";
    for (const double end = Clock::time + 0.5; Clock::time < end;) {
        OverrideInputs(0.3f, 0, 0, 0);
        const Ref<Body> body = vehicle->Rigid();
        const Vec3 turning = body->AngularVelocity();
        body->SetAngularVelocity({turning.x, std::min(turning.y, -1.5f), turning.z});
        co_await NextPhysicsStep();
    }
    samples.clear();
    co_await Measure(2, {0.3f, 0, 0, 0});
    ReleaseInputs();
    results.push_back(EvaluateSpinRecovery(samples));
    Complete("SpinRecovery", "spin_recovery");
}

Routine VOKA_ESPDetailedTest::TestMoose()
{
    Stability()->espMode = ESPMode::Normal;
    co_await Approach("Moose", 70, 15);

    testStatus = "Moose: Execute lane change";
    samples.clear();
    co_await Run(MooseSegment(-0.45f, 0.55f, 0.5f));
    co_await Run(MooseSegment(0, 0.25f, 0.5f));
    co_await Run(MooseSegment(0.45f, 0.55f, 0.5f));
    co_await Run(MooseSegment(0, 0.25f, 0.5f));
    co_await Run(MooseSegment(-0.35f, 0.45f, 0.5f));
    co_await Run(MooseSegment(0, 0.5f, 0.4f));
    ReleaseInputs();
    results.push_back(EvaluateMoose(samples));
    Complete("Moose", "moose");
}

Routine VOKA_ESPDetailedTest::MooseSegment(float steer, float duration, float throttle)
{
    co_await Measure(duration, {throttle, 0, steer, 0});
}

Routine VOKA_ESPDetailedTest::TestSkidpad()
{
    Stability()->espMode = ESPMode::Normal;
    co_await Approach("Skidpad", 85, 18, "Straight-line accelerate");

    samples.clear();
    testStatus = "Skidpad: Coast with constant steer";
    co_await Measure(6, {0, 0, 0.7f, 0});
    ReleaseInputs();
    results.push_back(EvaluateSkidpad(samples));
    Complete("Skidpad", "skidpad");
}

Routine VOKA_ESPDetailedTest::TestLiftOffOversteer()
{
    Stability()->espMode = ESPMode::Normal;
    co_await Approach("LiftOff", 90, 20);

    testStatus = "LiftOff: Enter corner";
    co_await Hold(1.2f, {0.8f, 0, 0.5f, 0});
    testStatus = "LiftOff: Pulse";
    co_await Hold(0.15f, {0, 0, 0.5f, 0.5f});
    testStatus = "LiftOff: Release throttle";
    samples.clear();
    const auto liftTime = static_cast<float>(Clock::time);
    co_await Measure(2.5f, {0, 0, 0.5f, 0});
    ReleaseInputs();
    results.push_back(EvaluateLiftOff(samples, liftTime));
    Complete("LiftOff", "liftoff_oversteer");
}
