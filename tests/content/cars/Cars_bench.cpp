// One frame of N cars of the game, complete with sound and body, that drive on a plain.
#include "content/Content.h"
#include "engine/core/Allocations.h"
#include "engine/core/Assets.h"
#include "engine/core/Clock.h"
#include "engine/core/Frame.h"
#include "engine/core/Scene.h"
#include "engine/physics/Collider.h"
#include "vehicle/core/VOKA.h"
#include "vehicle/core/VOKA_CarController.h"
#include "vehicle/core/VOKA_Input.h"
#include "vehicle/damage/VOKA_DeformationBudget.h"
#include "vehicle/damage/VOKA_DeformationSolver.h"

#include <benchmark/benchmark.h>

static void GameCar(benchmark::State& state)
{
    StartGame();
    OfferContent();
    Clock::UseTestClock(0.02f);
    const Ref<BoxCollider> ground = NewNode("Ground")->Add<BoxCollider>();
    ground->size = {4000, 10, 4000};
    ground->centre = {0, -5, 0};

    auto inputs = std::make_shared<VOKA_Inputs>();
    inputs->throttleInput = 0.5f;
    std::vector<Ref<VOKA_CarController>> cars;
    for (int i = 0; i < state.range(0); i++) {
        const Vec3 place{static_cast<float>(i) * 6 - 150, 0.5f, -1000};
        cars.push_back(VOKA::SpawnVOK(LoadAsset<VOKA_CarController>("Sedan"), place, {}, false, true, true));
        cars.back()->Inputs()->OverrideInputs(inputs);
    }
    for (int i = 0, quiet = 0; quiet < 200 && i < 1400; i++) { // their soft bodies are built, a few at a time
        OneFrame();
        quiet = Allocations::LastFrameBytes() ? 0 : quiet + 1;
    }

    size_t steps = 0, bytes = 0;
    for (auto _ : state) {
        OneFrame();
        bytes += Allocations::LastFrameBytes();
        if (++steps % 1500 == 0) { // they are a kilometre away: back to the start
            state.PauseTiming();
            for (const Ref<VOKA_CarController>& car : cars) {
                const Vec3 place = car->node->Position();
                car->node->SetPosition({place.x, place.y, -1000});
            }
            OneFrame();
            state.ResumeTiming();
        }
    }
    state.counters["bytes/frame"] = static_cast<double>(bytes) / static_cast<double>(steps);
    EndGame();
}
// The same half minute for each: what a car costs depends on how far it has come.
BENCHMARK(GameCar)->Arg(1)->Arg(10)->Arg(50)->Iterations(1499)->Unit(benchmark::kMicrosecond);

// One frame while N cars are bent by a crash, without their driving: the soft bodies' share of it.
static void CrashedCars(benchmark::State& state)
{
    StartGame();
    OfferContent();
    Clock::UseTestClock(0.02f);
    const Ref<BoxCollider> ground = NewNode("Ground")->Add<BoxCollider>();
    ground->size = {4000, 10, 4000};
    ground->centre = {0, -5, 0};
    std::vector<Ref<VOKA_CarController>> cars;
    for (int i = 0; i < state.range(0); i++)
        cars.push_back(Instantiate(LoadAsset<VOKA_CarController>("Sedan"), {static_cast<float>(i) * 6, 0.5f, 0}, {}));
    const auto ready = [](const Ref<VOKA_CarController>& car) { return car->DeformationSolver()->IslandsBuilt(); };
    while (!std::all_of(cars.begin(), cars.end(), ready)) OneFrame();

    double solving = 0, worst = 0;
    const auto hit = [](VOKA_CarController& car) {
        car.DeformationSolver()->InjectImpact(car.node->PointToWorld({0.4f, 0, 2.2f}), -car.node->Forward(), 2.6f);
    };
    for (auto _ : state) {
        for (const Ref<VOKA_CarController>& car : cars)
            if (!car->DeformationSolver()->HasLiveIslands()) hit(*car);
        const double start = Clock::Stopwatch();
        OneFrame();
        worst = std::max(worst, Clock::Stopwatch() - start);
        solving += VOKA_DeformationBudget::lastMeasuredSolveMs;
    }
    state.counters["ms/solver"] = solving / static_cast<double>(state.iterations());
    state.counters["worst ms"] = worst * 1000;
    EndGame();
}
BENCHMARK(CrashedCars)->Arg(1)->Arg(10)->Unit(benchmark::kMicrosecond);
