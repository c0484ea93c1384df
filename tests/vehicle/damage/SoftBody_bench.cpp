// One physics step of an awake island on one thread, and the building of its blueprint.
#include "tests/vehicle/TestVehicle.h"
#include "vehicle/damage/VOKA_DeformationIsland.h"

#include <benchmark/benchmark.h>

static Ref<Model> Panel(int particles) // a sheet of 2 by 1 m
{
    StartTestGame();
    const int steps = static_cast<int>(std::sqrt(static_cast<float>(particles) / 2));
    const Ref<Model> panel = NewNode("Panel")->Add<Model>();
    panel->mesh = MeshBuilder().Plane({2, 1}, steps * 2, steps).Build();
    return panel;
}

static void IslandStep(benchmark::State& state)
{
    const Ref<Model> panel = Panel(static_cast<int>(state.range(0)));
    std::vector<Vec3> vertices(panel->mesh->Vertices().begin(), panel->mesh->Vertices().end());
    const auto island = VOKA_DeformationIsland::Build(panel, vertices, vertices, {});
    const VOKA_DeformationIsland::SolveParams params{.deltaTime = 0.02f};
    for (auto _ : state) {
        if (!island->awake) island->InjectImpact({}, Vec3::Up(), 0.5f, 4, params.deltaTime);
        island->Step(params);
        island->WriteBack(vertices);
    }
    state.counters["particles"] = island->particleCount;
    state.counters["links"] = island->constraintCount;
}
BENCHMARK(IslandStep)->Arg(500)->Arg(2000)->Arg(6000)->Unit(benchmark::kMicrosecond);

static void IslandBlueprint(benchmark::State& state)
{
    const Ref<Model> panel = Panel(static_cast<int>(state.range(0)));
    const std::span<const Vec3> vertices = panel->mesh->Vertices();
    const auto input = VOKA_DeformationIsland::Prefetch(panel, vertices, vertices, {});
    for (auto _ : state) benchmark::DoNotOptimize(VOKA_DeformationIsland::BuildBlueprint(input));
}
BENCHMARK(IslandBlueprint)->Arg(500)->Arg(4000)->Arg(12000)->Unit(benchmark::kMillisecond);
