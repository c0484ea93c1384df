// A frame of the street scene, by day and by night. The driver works on while the next frame begins, so the time of a
// frame is what many frames take, and "draw" is what is left of it beside culling and uploads.
#include "engine/core/Clock.h"
#include "engine/core/Frame.h"
#include "engine/core/Node.h"
#include "engine/render/Render.h"
#include "tests/engine/render/Street.h"

#include <benchmark/benchmark.h>
#include <ctime>

static void StreetFrame(benchmark::State& state)
{
    StartGame();
    Clock::UseTestClock(1 / 60.f);
    if (!Render::StartOffScreen(1280, 720)) {
        state.SkipWithError("no graphics on this machine");
        return;
    }
    {
        Street street(state.range(0));
        for (int i = 0; i < 5; ++i) OneFrame();
        double cull = 0, upload = 0;
        const std::clock_t before = std::clock();
        const double start = Clock::Stopwatch();
        float way = 0;
        for (auto _ : state) {
            way += 0.2f; // the camera drives along
            street.LookFrom({-2.1f, 2.0f, -6.2f + std::fmod(way, 20.f)}, {-1.6f, 1.0f, 4 + std::fmod(way, 20.f)});
            OneFrame();
            cull += Render::Figures().cullSeconds;
            upload += Render::Figures().uploadSeconds;
        }
        Render::Read(); // waits for the last frame
        const double frames = double(state.iterations()), whole = Clock::Stopwatch() - start;
        state.counters["cull_ms"] = cull / frames * 1000;
        state.counters["upload_ms"] = upload / frames * 1000;
        state.counters["draw_ms"] = (whole - cull - upload) / frames * 1000;
        state.counters["all_cores_ms"] = double(std::clock() - before) / CLOCKS_PER_SEC / frames * 1000;
        state.counters["triangles"] = Render::Figures().triangles;
        state.counters["calls"] = Render::Figures().calls;
    }
    state.SetLabel(state.range(0) ? "night" : "day");
    Render::Stop();
}
BENCHMARK(StreetFrame)->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond)->UseRealTime()->MinTime(2);
