// What the interface costs in a frame: layout and mesh of the screen with every control and its list of 170 rows.
#include "engine/core/Allocations.h"
#include "engine/core/Clock.h"
#include "engine/core/Frame.h"
#include "engine/input/DeviceFeed.h"
#include "engine/ui/PanelLayer.h"
#include "engine/ui/ScrollView.h"
#include "engine/ui/UiLayout.h"
#include "tests/engine/ui/Gallery.h"
#include <benchmark/benchmark.h>

namespace {
// A gallery on a 1280 by 720 screen with a clock of fixed steps. It is made with new inside the
// constructor because the game has to be started and the screen size known first. The 20 frames
// let layout and meshes settle before anything is measured.
struct Screen170 {
    Gallery* gallery;
    DeviceFeed feed;
    Screen170()
    {
        StartGame();
        Clock::UseTestClock(1 / 60.f);
        feed.ScreenChanged(1280, 720);
        gallery = new Gallery;
        for (int i = 0; i < 20; ++i) Frame();
    }
    ~Screen170() { delete gallery; }
    void Frame() // all that the interface does without a graphics card
    {
        OneFrame();
        benchmark::DoNotOptimize(gallery->canvas->Painted().Count());
    }
};

// Calls change before each frame with a count that starts at 1. The byte count is read after the
// screen is built, so building is left out, and the counter shows the average per iteration.
template<class F> void Measure(benchmark::State& state, F change)
{
    Screen170 screen;
    int i = 0;
    const uint64_t before = Allocations::ThreadBytes();
    for (auto _ : state) {
        change(*screen.gallery, ++i);
        screen.Frame();
    }
    state.counters["bytes"] =
        benchmark::Counter(double(Allocations::ThreadBytes() - before), benchmark::Counter::kAvgIterations);
}
} // namespace

// The frame without any interface, to hold the other results against.
static void EmptyFrame(benchmark::State& state)
{
    StartGame();
    Clock::UseTestClock(1 / 60.f);
    for (auto _ : state) OneFrame();
}
BENCHMARK(EmptyFrame);

static void Unchanged(benchmark::State& state)
{
    Measure(state, [](Gallery&, int) {});
}
BENCHMARK(Unchanged);

static void OneTextWritten(benchmark::State& state)
{
    const std::string texts[] = {"120 km/h", "121 km/h"};
    // The text alternates, so no frame writes what is already there; a repeated text might cost
    // less.
    Measure(state, [&](Gallery& g, int i) { g.Value(4)->SetText(texts[i % 2]); });
}
BENCHMARK(OneTextWritten);

static void OneCardOpenedOrClosed(benchmark::State& state)
{
    // Card 5 starts closed and i starts at 1, so the first call opens it and each later one
    // changes it again, moving the rows below.
    Measure(state, [](Gallery& g, int i) { g.Card(5)->SetActive(i % 2); });
}
BENCHMARK(OneCardOpenedOrClosed);

static void Scrolling(benchmark::State& state)
{
    // Moves by a thousandth per frame, up to 0.999, and jumps back to 0 at i = 1000.
    Measure(state, [](Gallery& g, int i) { g.list->SetPosition(float(i % 1000) / 1000); });
}
BENCHMARK(Scrolling);

static void SwitchedOffAndOn(benchmark::State& state)
{
    // Both switches happen before the frame, which therefore finds the canvas on but has to take
    // it up anew.
    Measure(state, [](Gallery& g, int) { g.canvas->node->SetActive(false), g.canvas->node->SetActive(true); });
}
BENCHMARK(SwitchedOffAndOn);

static void EverythingNew(benchmark::State& state) // opening the screen
{
    StartGame();
    Clock::UseTestClock(1 / 60.f);
    for (auto _ : state) {
        Gallery gallery;
        OneFrame();
        benchmark::DoNotOptimize(gallery.canvas->Painted().Count());
        // Taking the screen down, and the frame after it, stay out of the measured time. Without
        // them the next round would start with the old canvas still there.
        state.PauseTiming();
        DestroyNow(gallery.canvas->node);
        OneFrame();
        state.ResumeTiming();
    }
}
BENCHMARK(EverythingNew)->Unit(benchmark::kMillisecond);

namespace {
// Lists its 170 rows anew at every DrawPanel; just the scroll position is kept from one call to
// the next.
struct Bench : Component {
    Vec2 scroll;
    void DrawPanel(Panel& panel) override
    {
        panel.Begin({10, 10, 600, 700}, panel.skin.box);
        panel.Scroll(scroll);
        for (int i = 0; i < 170; ++i) {
            panel.Row();
            panel.Label("A result of a test run", panel.skin.label, {300, 0});
            panel.Button("Run again");
            panel.EndRow();
        }
        panel.EndScroll();
        panel.End();
    }
};
} // namespace
static void PanelOf170Rows(benchmark::State& state)
{
    StartGame();
    Clock::UseTestClock(1 / 60.f);
    NewNode("Bench")->Add<Bench>();
    for (auto _ : state) OneFrame();
}
BENCHMARK(PanelOf170Rows);
