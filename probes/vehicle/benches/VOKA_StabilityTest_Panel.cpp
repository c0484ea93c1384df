#include "engine/core/Node.h"
#include "engine/core/NumberText.h"
#include "probes/vehicle/benches/VOKA_StabilityTest.h"
#include "vehicle/core/VOKA_CarController.h"
#include "vehicle/core/VOKA_Stability.h"

void VOKA_StabilityTest::DrawPanel(Panel& panel)
{
    const BenchStyles styles(panel.skin);
    DrawControls(panel, styles);
    DrawTelemetry(panel, styles);
    DrawResults(panel, styles);
}

void VOKA_StabilityTest::DrawControls(Panel& panel, const BenchStyles& styles)
{
    panel.Begin({10, 10, 270, panel.Size().y - 20}, styles.box);
    panel.Label("VOKA Stability Test", styles.title);
    if (DrawVehicleChoice(panel, styles)) {
        panel.enabled = !testRunning;
        if (panel.Button("Spawn Vehicle", {0, 30})) SpawnVehicle();
        panel.enabled = true;
    }

    panel.Space(4);
    panel.Label("Tests", styles.header);
    panel.enabled = !testRunning && vehicle;
    if (panel.Button("Oversteer (ESP)", {0, 28})) RunTest(TestType::Oversteer);
    if (panel.Button("Understeer (ESP)", {0, 28})) RunTest(TestType::Understeer);
    if (panel.Button("ABS", {0, 28})) RunTest(TestType::ABS);
    if (panel.Button("TCS", {0, 28})) RunTest(TestType::TCS);
    if (panel.Button("Run All Tests", {0, 32})) RunAllTests();

    panel.Space(4);
    panel.enabled = !testRunning;
    DrawFreeDrive(panel, 28);
    panel.enabled = true;

    panel.Space(4);
    DrawStatus(panel, styles);
    panel.Fill();
    if (panel.Button("Clear Results")) results.clear();
    panel.End();
}

void VOKA_StabilityTest::DrawTelemetry(Panel& panel, const BenchStyles& styles)
{
    panel.Begin({290, 10, panel.Size().x - 300, 200}, styles.box);
    panel.Label("Live Telemetry", styles.title);
    if (!Stability()) {
        panel.Label("No vehicle", styles.label);
        panel.End();
        return;
    }
    const VehicleSample now = Measure();
    panel.Row();
    panel.Label(Format("Speed: {0:F0} km/h", now.speed), styles.label, {130, 0});
    panel.Label(Format("Drift: {0:F1}°", now.driftAngle), styles.label, {110, 0});
    panel.Label(Format("Yaw: {0:F1}°/s", now.yawRate), styles.label, {110, 0});
    panel.Label(Format("Steer: {0:F1}°", vehicle->steerAngle), styles.label);
    panel.EndRow();
    panel.Row();
    DrawAid(panel, styles, "ESP", now.espEngaged, 80);
    DrawAid(panel, styles, "ABS", now.absEngaged, 80);
    DrawAid(panel, styles, "TCS", now.tcsEngaged, 80);
    panel.EndRow();
    DrawWheelTable(panel, styles, now);
    panel.End();
}

void VOKA_StabilityTest::DrawResults(Panel& panel, const BenchStyles& styles)
{
    const Vec2 screen = panel.Size();
    panel.Begin({290, 220, screen.x - 300, screen.y - 230}, styles.box);
    panel.Label("Test Results", styles.title);
    if (results.empty()) panel.Label("No tests run yet. Select a test from the left panel.", styles.small);
    panel.Scroll(resultsScroll);
    for (const TestResult& result : results) {
        DrawResult(panel, styles, result.passed, Text(result.testType) + ": " + result.summary, result.detail);
        panel.Space(5);
    }
    panel.EndScroll();
    panel.End();
}
