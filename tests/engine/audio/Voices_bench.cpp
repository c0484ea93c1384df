#include "engine/audio/Audio.h"
#include "engine/audio/Listener.h"
#include "engine/audio/Source.h"
#include "engine/core/Clock.h"
#include "engine/core/Frame.h"
#include "engine/core/Node.h"

#include <benchmark/benchmark.h>

#include <cmath>

// 300 looping sources around a listener: ranked, and with the memory device 64 of them mixed. A frame lasts 1/60 s.
static void Frame300Sources(benchmark::State& state)
{
    StartGame();
    Clock::UseTestClock(1 / 60.f);
    Audio::Open(AudioDevice(state.range(0)));
    NewNode("Ears")->Add<Listener>();
    std::vector<float> samples(44100);
    for (size_t i = 0; i < samples.size(); i++) samples[i] = 0.1f * std::sin(float(i) * 0.05f);
    const Ref<Clip> clip = NewClip("Tone", samples);
    std::vector<Ref<Source>> sources;
    for (int i = 0; i < 300; i++) {
        const Ref<Source> source = NewNode("Source")->Add<Source>();
        source->node->SetPosition({float(i % 20) * 5, 0, float(i / 20) * 5});
        source->spatialBlend = 1;
        source->minDistance = 5;
        source->loop = true;
        source->SetClip(clip);
        source->Play();
        sources.push_back(source);
    }
    for (auto _ : state) {
        for (const Ref<Source>& source : sources) source->SetPitch(source->Pitch() * 1.0001f);
        OneFrame();
        Audio::rendered.clear();
    }
    Audio::Close();
    EndGame();
}
BENCHMARK(Frame300Sources)
    ->ArgName("device")
    ->Arg(int(AudioDevice::None))
    ->Arg(int(AudioDevice::Memory))
    ->Unit(benchmark::kMicrosecond);
