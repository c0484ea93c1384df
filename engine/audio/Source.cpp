#include "engine/audio/Source.h"

#include "engine/audio/Voices.h"
#include "engine/core/Node.h"

#include <algorithm>
#include <cmath>

Source::~Source() { Voices::Remove(*this); }

void Source::SetClip(Ref<Clip> newClip)
{
    if (newClip == clip) return;
    Stop();
    clip = newClip;
}

void Source::SetVolume(float newVolume)
{
    if (std::isfinite(newVolume)) volume = newVolume;
}

void Source::SetPitch(float newPitch)
{
    if (std::isfinite(newPitch)) pitch = newPitch;
}

void Source::Play()
{
    if (!clip || clip->SampleCount() == 0 || !IsActiveAndEnabled()) return;
    playing = true;
    motion = {};
    Voices::Add(*this);
    SetPosition(0);
}

void Source::Stop()
{
    playing = false;
    position = 0;
    Voices::Remove(*this);
}

bool Source::IsPlaying() const { return playing && clip && IsActiveAndEnabled(); }

int Source::Position() const { return int(position + 0.5); }

void Source::SetPosition(int sample)
{
    if (!clip || clip->SampleCount() == 0) return;
    position = std::clamp(sample, 0, clip->SampleCount() - 1);
    Voices::Rejoin(*this);
}

void Source::Enabled()
{
    if (playOnAwake && !playing) Play();
}

void Source::Disabled() { Stop(); }
