#pragma once
#include "engine/core/Object.h"

#include <cstdint>
#include <functional>
#include <span>
#include <string>
#include <utility>
#include <vector>

// A recorded or synthesised sound, held in memory.
class Clip : public Asset {
public:
    static constexpr int defaultRate = 44100; // samples per second

    Clip() = default;
    ~Clip() override;

    // Samples from -1 to 1; with two channels left and right take turns. Call it before a source plays the clip.
    void SetSamples(std::span<const float> samples, int channels = 1, int rate = defaultRate);
    // One channel at the default rate that workers may still be making: whoever looks at it first calls this.
    void SetSamplesLater(std::function<std::vector<float>()> take);

    float Length() const { return float(SampleCount()) / float(rate); }   // s
    int SampleCount() const { return int(Samples().size()) / channels; } // of one channel
    int Channels() const { return channels; }
    int Rate() const { return rate; }
    std::span<const int16_t> Samples() const
    {
        if (later) const_cast<Clip*>(this)->SetSamples(std::exchange(later, nullptr)());
        return samples;
    }

    // What a device keeps of it; only Output.cpp looks inside.
    struct DeviceCopy {
        unsigned opening = 0;     // which opening of a device the buffers belong to
        unsigned buffers[2] = {}; // as it is, and as a mono mix for sources in the world
    } deviceCopy;

private:
    std::vector<int16_t> samples;
    mutable std::function<std::vector<float>()> later;
    int channels = 1;
    int rate = defaultRate;
};

// A new clip that belongs to the caller.
Ref<Clip> NewClip(std::string name, std::span<const float> samples, int channels = 1, int rate = Clip::defaultRate);
