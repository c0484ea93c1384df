#include "engine/audio/Clip.h"

#include "engine/audio/Output.h"
#include "engine/core/Assets.h"

#include <algorithm>
#include <cmath>

Clip::~Clip() { output::Forget(*this); }

void Clip::SetSamples(std::span<const float> from, int newChannels, int newRate)
{
    output::Forget(*this);
    later = nullptr;
    channels = std::clamp(newChannels, 1, 2);
    rate = std::max(newRate, 1);
    samples.resize(from.size() / channels * channels);
    for (size_t i = 0; i < samples.size(); i++) {
        samples[i] = int16_t(std::lround(std::clamp(from[i], -1.f, 1.f) * 32767));
    }
}

void Clip::SetSamplesLater(std::function<std::vector<float>()> take)
{
    SetSamples({});
    later = std::move(take);
}

Ref<Clip> NewClip(std::string name, std::span<const float> samples, int channels, int rate)
{
    const Ref<Clip> clip = NewAsset<Clip>(std::move(name));
    clip->SetSamples(samples, channels, rate);
    return clip;
}
