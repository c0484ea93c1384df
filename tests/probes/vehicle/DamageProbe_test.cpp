// How the damage probe measures, and what it leaves behind when it is stopped.
#include "content/Content.h"
#include "engine/core/Application.h"
#include "engine/core/Clock.h"
#include "engine/core/Frame.h"
#include "engine/core/NumberText.h"
#include "engine/core/Scene.h"
#include "engine/render/Model.h"
#include "featurelab_demo/demo/props/VOKA_RepairStation.h"
#include "featurelab_demo/demo/props/VOKA_Teleporter.h"
#include "probes/vehicle/VOKA_DamageProbe.h"
#include "vehicle/core/VOKA_CarController.h"
#include "vehicle/core/VOKA_Input.h"
#include "vehicle/core/VOKA_RuntimeSettings.h"
#include "vehicle/core/VOKA_SceneManager.h"
#include "vehicle/core/VOKA_Settings.h"
#include "vehicle/damage/VOKA_Damage.h"
#include "vehicle/damage/VOKA_DeformationBudget.h"
#include "vehicle/damage/VOKA_DeformationSolver.h"
#include "vehicle/input_camera_hud/camera/VOKA_Camera.h"

#include <algorithm>
#include <gtest/gtest.h>

namespace {
struct DamageProbe : testing::Test {
    DamageProbe()
    {
        StartGame();
        OfferContent();
        Application::dataFolder = testing::TempDir();
        Clock::UseTestClock(1 / 60.f);
    }
    ~DamageProbe() override { EndGame(); }

    void OpenField()
    {
        LoadSceneNow("Test field");
        for (int i = 0; i < 30; i++) OneFrame();
        car = VOKA_SceneManager::Instance()->activePlayerVehicle;
        AddProbe();
    }
    void AddProbe() { probe = NewNode("Probe")->Add<VOKA_DamageProbe>(); }
    void RunUntil(std::string_view check) // it is the latest one judged
    {
        probe->RunAll();
        const auto judged = [&] { return !probe->results.empty() && probe->results.back().name == check; };
        for (int frame = 0; frame < 20000 && !judged(); ++frame) OneFrame();
        ASSERT_TRUE(judged()) << check;
    }

    Ref<VOKA_DamageProbe> probe;
    Ref<VOKA_CarController> car;
};

// Leaves no time to build a solver's islands.
struct BusyWorkers : Component {
    static constexpr int executionOrder = -1000;
    void PhysicsStep() override { VOKA_DeformationBudget::TryClaimBuildSlots(1000); }
};

// All that the probe changes on its way.
std::string Settings(VOKA_CarController& car)
{
    const VOKA_DeformationSolver& solver = *car.DeformationSolver();
    const auto& meshes = car.Damage()->meshFilters;
    const auto shown = std::count_if(meshes.begin(), meshes.end(), [](const auto& m) { return m->node->OwnActive(); });
    return Format("control {0} brakes {1} {2} player {3} camera {4} budget {5} {6} {7} solver {8} meshes {9} wall {10}",
                  car.canControl, car.Inputs()->applyBrakeOnDisable, car.Inputs()->applyHandBrakeOnDisable,
                  VOKA_SceneManager::Instance()->activePlayerVehicle == Ref<VOKA_CarController>(&car),
                  Any<VOKA_Camera>(Which::All)->IsEnabled(),
                  VOKA_RuntimeSettings::VOKASettingsInstance()->deformationBudgetEnabled,
                  VOKA_DeformationBudget::EffectiveBudgetMs(), VOKA_DeformationBudget::MemoryCapBytes(),
                  solver.IsEnabled(), shown, bool(NodeNamed("VOKA_DamageProbe_Wall")));
}
} // namespace

TEST_F(DamageProbe, MeasuresDentsFoldsAndSeams)
{
    OpenField();
    probe->car = car;
    int pairs = 0, triangles = 0;
    EXPECT_EQ(probe->DentMean(), 0);
    EXPECT_EQ(probe->DeepestDentMeshIndex(), -1);
    EXPECT_EQ(probe->MaxSeamDisplacementMismatch(pairs), 0);
    EXPECT_GT(pairs, 1000);

    auto& damaged = car->Damage()->damagedMeshData;
    for (auto& mesh : damaged)
        for (Vec3& vertex : mesh.meshVerts) vertex.y += 0.1f; // all alike: no seam opens, nothing folds
    EXPECT_NEAR(probe->DentMean(), 0.1f, 1e-4f);
    EXPECT_NEAR(probe->MaxSeamDisplacementMismatch(pairs), 0, 1e-4f);
    EXPECT_EQ(probe->CountFlippedTriangles(triangles), 0);
    EXPECT_GT(triangles, 10000);
    EXPECT_EQ(probe->LiveMeshDeltaMax(), 0) << "only the record is dented";

    for (Vec3& vertex : damaged[4].meshVerts) vertex = {vertex.x, -vertex.y, vertex.z};
    EXPECT_EQ(probe->DeepestDentMeshIndex(), 4);
    EXPECT_GT(probe->MaxSeamDisplacementMismatch(pairs), 0.1f);
    EXPECT_GT(probe->CountFlippedTriangles(triangles), 100);

    using Probe = VOKA_DamageProbe;
    const std::vector<Vec3> one{{1, 0, 0}}, two{{1, 0, 0}, {0, 0, 0}};
    EXPECT_EQ(Probe::MaxVertexDrift(one, two), std::numeric_limits<float>::max()) << "no test for zero may pass";
    EXPECT_EQ(Probe::MaxVertexDrift({}, {}), 0);
    EXPECT_EQ(Probe::ProfileMaxDrift({1}, {1, 2}), -1);
    EXPECT_EQ(Probe::ProfileMaxDrift({1, 5}, {1, 2}), 3);
}

TEST_F(DamageProbe, StoppedAnywhereItPutsEverythingBack)
{
    OpenField();
    NewNode("Workshop")->Add<VOKA_RepairStation>();
    NewNode("Teleporter")->Add<VOKA_Teleporter>();
    const std::string before = Settings(*car);
    // With a mesh hidden; and with the vehicle hidden, the budget off and the camera frozen.
    for (const char* check : {"xpbd-plasticity-survives-sleep", "budget-t3-not-reached-by-cpu-pressure"}) {
        SCOPED_TRACE(check);
        RunUntil(check);
        for (int i = 0; i < 2; i++) OneFrame();
        EXPECT_NE(Settings(*car), before);
        EXPECT_FALSE(Any<VOKA_RepairStation>() || Any<VOKA_Teleporter>());
        probe->StopRoutines();
        OneFrame();
        EXPECT_EQ(Settings(*car), before);
        EXPECT_TRUE(Any<VOKA_RepairStation>() && Any<VOKA_Teleporter>());
    }
}

TEST_F(DamageProbe, ASolverThatNeverGetsReadyFailsAllItsChecks)
{
    OpenField();
    NewNode("Others")->Add<BusyWorkers>();
    const Ref<VOKA_DeformationSolver> solver = car->DeformationSolver();
    solver->SetEnabled(false);
    solver->weldEpsilon *= 2; // its islands no longer fit
    solver->SetEnabled(true);
    RunUntil("xpbd-reenable-frozen-falls-back");
    int failed = 0;
    for (const auto& result : probe->results)
        failed += !result.pass && result.detail.starts_with("islands never built");
    EXPECT_EQ(failed, 18);
}

TEST_F(DamageProbe, WithoutAVehicleItJudgesTheBudgetAlone)
{
    AddProbe();
    RunUntil("setup");
    EXPECT_EQ(probe->results.size(), 30u);
    for (const auto& result : probe->results) EXPECT_EQ(result.pass, result.name != "setup") << result.name;
}
