// The cars as they ship, driven into a wall: how the body bends, comes to rest and is repaired.
#include "content/Content.h"
#include "tests/vehicle/TestVehicle.h"
#include "vehicle/damage/VOKA_Damage.h"
#include "vehicle/damage/VOKA_DeformationBudget.h"
#include "vehicle/damage/VOKA_DeformationSolver.h"
#include <gtest/gtest.h>
#include <map>

namespace {

struct Crash : testing::TestWithParam<const char*> {
    Crash()
    {
        OfferContent();
        StartTestGame();
        VOKA_DeformationBudget::ResetStatics();
        BuildTestPlane();
        const Ref<Node> wall = NewNode("Wall");
        wall->SetPosition({0, 2, 12});
        wall->Add<BoxCollider>()->size = {6, 4, 1};
        car = Instantiate(LoadAsset<VOKA_CarController>(GetParam()), {0, 0.47f, 0}, {});
        damage = car->Damage();
        solver = car->DeformationSolver();
        const double start = Clock::Stopwatch();
        while (!solver->IslandsBuilt() && Clock::Stopwatch() < start + 30) OneFrame();
    }
    ~Crash() override { EndGame(); }

    void DriveIntoWall()
    {
        car->node->SetPose({0, 0.47f, 0}, {});
        for (int i = 0; i < 50; ++i) OneFrame();
        car->Rigid()->SetVelocity({0, 0, 14});
        for (int i = 0; i < 60; ++i) OneFrame();
        WaitForSleep();
    }
    void WaitForSleep()
    {
        for (const double end = Clock::time + 25; solver->HasLiveIslands() && Clock::time < end;) OneFrame();
        EXPECT_FALSE(solver->HasLiveIslands());
    }
    void WaitForRepair()
    {
        damage->repairNow = true;
        OneFrame();
        for (const double end = Clock::time + 7; damage->RepairPending() && Clock::time < end;) OneFrame();
        EXPECT_TRUE(damage->repaired);
    }
    float MeanDent() const
    {
        double sum = 0, count = 0;
        for (size_t i = 0; i < damage->originalMeshData.size(); ++i)
            for (size_t v = 0; v < damage->originalMeshData[i].meshVerts.size(); ++v, ++count)
                sum += Distance(damage->originalMeshData[i].meshVerts[v], damage->damagedMeshData[i].meshVerts[v]);
        return static_cast<float>(sum / count);
    }
    float DeepestInMeshes() const // what is drawn
    {
        float deepest = 0;
        for (size_t i = 0; i < damage->originalMeshData.size(); ++i)
            for (size_t v = 0; v < damage->originalMeshData[i].meshVerts.size(); ++v)
                deepest = std::max(deepest, Distance(damage->originalMeshData[i].meshVerts[v],
                                                     damage->meshFilters[i]->mesh->Vertices()[v]));
        return deepest;
    }
    struct Triangles {
        int flipped = 0, total = 0;
    };
    Triangles CountTriangles() const
    {
        Triangles count;
        for (size_t i = 0; i < damage->originalMeshData.size(); ++i) {
            const Mesh& mesh = *damage->meshFilters[i]->mesh;
            for (int part = 0; part < mesh.PartCount(); ++part)
                for (size_t t = 0; t + 2 < mesh.Indices(part).size(); t += 3, ++count.total) {
                    const uint32_t* const corner = &mesh.Indices(part)[t];
                    const auto normal = [&](const std::vector<Vec3>& v) {
                        return Cross(v[corner[1]] - v[corner[0]], v[corner[2]] - v[corner[0]]);
                    };
                    count.flipped += Dot(normal(damage->originalMeshData[i].meshVerts),
                                         normal(damage->damagedMeshData[i].meshVerts)) < 0;
                }
        }
        return count;
    }

    float WidestSeam() const // how far panels that met have parted
    {
        std::map<std::array<int, 3>, std::vector<std::pair<size_t, Vec3>>> places; // to half a millimetre
        for (size_t i = 0; i < damage->originalMeshData.size(); ++i)
            for (size_t v = 0; v < damage->originalMeshData[i].meshVerts.size(); ++v) {
                const Vec3 authored = damage->originalMeshData[i].meshVerts[v];
                const Vec3 at = car->node->PointToLocal(damage->meshFilters[i]->node->PointToWorld(authored)) * 2000;
                places[{RoundToInt(at.x), RoundToInt(at.y), RoundToInt(at.z)}].emplace_back(
                    i, damage->damagedMeshData[i].meshVerts[v] - authored);
            }
        float widest = 0;
        for (const auto& [place, moves] : places)
            for (const auto& [mesh, move] : moves)
                if (mesh != moves.front().first) widest = std::max(widest, Distance(move, moves.front().second));
        return widest;
    }

    Ref<VOKA_CarController> car;
    Ref<VOKA_Damage> damage;
    Ref<VOKA_DeformationSolver> solver;
};

TEST_P(Crash, BendsTheFrontAndComesToRest)
{
    ASSERT_TRUE(solver->IslandsBuilt());
    DriveIntoWall();
    EXPECT_GT(DeepestInMeshes(), 0.15f);
    EXPECT_LE(DeepestInMeshes(), damage->maximumDamage * 1.001f);
    EXPECT_GT(WidestSeam(), 0.001f);
    EXPECT_LT(WidestSeam(), 0.2f);
    EXPECT_LT(damage->GetZoneHealth(VOKA_DamageZone::Front), 1);
    EXPECT_EQ(damage->GetZoneHealth(VOKA_DamageZone::Rear), 1);

    const float dent = MeanDent();
    const int steps = solver->solveStepCount;
    for (int i = 0; i < 60; ++i) OneFrame();
    EXPECT_EQ(solver->solveStepCount, steps);
    EXPECT_EQ(MeanDent(), dent);

    const Triangles before = CountTriangles();
    solver->InjectImpact(car->node->PointToWorld({0, 0, 1.5f}), -car->node->Forward(), 4);
    WaitForSleep();
    EXPECT_LE(CountTriangles().flipped - before.flipped, std::max(500, before.total / 10));
}

TEST_P(Crash, IsRepairedWhole)
{
    ASSERT_TRUE(solver->IslandsBuilt());
    DriveIntoWall();
    solver->instantRepair = true;
    damage->Save();
    const float saved = MeanDent();
    damage->repairNow = true;
    OneFrame();
    EXPECT_EQ(damage->LastRepairRoute(), VOKA_Damage::RepairRoute::InstantSnap);
    EXPECT_LT(DeepestInMeshes(), 0.002f);

    damage->Load();
    EXPECT_NEAR(MeanDent(), saved, std::max(1e-5f, saved * 0.001f));
    solver->instantRepair = false;
    const auto dented = damage->damagedMeshData;
    damage->repairNow = true;
    for (int i = 0; i < 5; ++i) OneFrame();
    EXPECT_TRUE(damage->RepairPending());
    damage->MarkDamaged(); // a hit comes in between
    for (size_t i = 0; i < dented.size(); ++i)
        EXPECT_TRUE(std::equal(dented[i].meshVerts.begin(), dented[i].meshVerts.end(),
                               damage->damagedMeshData[i].meshVerts.begin(), [](Vec3 a, Vec3 b) { return Identical(a, b); }));

    WaitForRepair();
    EXPECT_EQ(damage->LastRepairRoute(), VOKA_Damage::RepairRoute::SettledClean) << damage->LastRepairSeconds();
    EXPECT_LT(DeepestInMeshes(), 0.002f);
    damage->Delete();
}

INSTANTIATE_TEST_SUITE_P(Cars, Crash, testing::Values("Sedan", "Sport_Coupe", "Offroader", "Hatchback"),
                         [](const auto& car) { return std::string(car.param); });

} // namespace
