// The frame loop's own cost: passes, waiting routines, references.
#include "engine/core/Clock.h"
#include "engine/core/Frame.h"
#include "engine/core/Scene.h"

#include <benchmark/benchmark.h>

namespace {
int work = 0;
struct Silent : Component {};
struct Active : Component {
    void Frame() override { ++work; }
};
struct Waiter : Component {
    Routine Wait()
    {
        for (;;) co_await Seconds(1e6f);
    }
    Routine EachFrame()
    {
        for (;;) co_await NextFrame();
    }
};
void Start()
{
    StartGame();
    Clock::UseTestClock(0.02f);
}
} // namespace

// 10,000 nodes with 3 components each, a tenth of the nodes with a callback.
static void FrameOf10000Nodes(benchmark::State& state)
{
    Start();
    for (int i = 0; i < 10000; ++i) {
        Ref<Node> node = NewNode("n");
        node->Add<Silent>(), node->Add<Silent>();
        if (i % 10) node->Add<Silent>();
        else node->Add<Active>();
    }
    for (auto _ : state) OneFrame();
    state.counters["s/callback"] =
        benchmark::Counter(1000.0 * state.iterations(), benchmark::Counter::kIsRate | benchmark::Counter::kInvert);
}
BENCHMARK(FrameOf10000Nodes);

static void WaitingRoutines(benchmark::State& state)
{
    Start();
    Ref<Waiter> w = NewNode("w")->Add<Waiter>();
    for (int i = 0; i < 1000; ++i) w->Run(state.range(0) ? w->EachFrame() : w->Wait());
    for (auto _ : state) OneFrame();
    state.SetLabel(state.range(0) ? "1000 resumed" : "1000 waiting");
}
BENCHMARK(WaitingRoutines)->Arg(0)->Arg(1);

static void FollowReferences(benchmark::State& state)
{
    Start();
    std::vector<Ref<Node>> nodes;
    for (int i = 0; i < 1000; ++i) nodes.push_back(NewNode("n"));
    for (auto _ : state) {
        int sum = 0;
        for (const Ref<Node>& node : nodes)
            if (node) sum += node->layer;
        benchmark::DoNotOptimize(sum);
    }
    state.SetItemsProcessed(state.iterations() * 1000);
}
BENCHMARK(FollowReferences);

static void CopyACar(benchmark::State& state)
{
    Start();
    Ref<Node> source = NewNode("car");
    for (int i = 0; i < 60; ++i) NewNode("part", source)->Add<Active>();
    for (auto _ : state) {
        DestroyNow(Instantiate(source));
        if (state.iterations() % 64 == 0) OneFrame();
    }
}
BENCHMARK(CopyACar);
