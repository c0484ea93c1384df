#pragma once
#include "engine/core/Object.h"

#include <cstdint>
#include <span>
#include <string>
#include <vector>

// A recorded or synthesised sound, held in memory.
class Clip : public Asset {
public:
    static constexpr int defaultRate = 44100; // samples per second

    Clip() = default;
    ~Clip() override;

    // Samples from -1 to 1; with two channels left and right take turns. Call it before a source plays the clip.
    void SetSamples(std::span<const float> samples, int channels = 1, int rate = defaultRate);

    float Length() const { return float(SampleCount()) / float(rate); } // s
    int SampleCount() const { return int(samples.size()) / channels; }  // of one channel
    int Channels() const { return channels; }
    int Rate() const { return rate; }
    std::span<const int16_t> Samples() const { return samples; }

    // What a device keeps of it; only Output.cpp looks inside.
    struct DeviceCopy {
        unsigned opening = 0;     // which opening of a device the buffers belong to
        unsigned buffers[2] = {}; // as it is, and as a mono mix for sources in the world
    } deviceCopy;

private:
    std::vector<int16_t> samples;
    int channels = 1;
    int rate = defaultRate;
};

// A new clip that belongs to the caller.
Ref<Clip> NewClip(std::string name, std::span<const float> samples, int channels = 1, int rate = Clip::defaultRate);
