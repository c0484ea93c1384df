#include "vehicle/effects/VOKA_AudioSourceAutoDestroy.h"

#include "engine/audio/Audio.h"
#include "engine/audio/Source.h"
#include "engine/core/Clock.h"
#include "engine/core/Node.h"
#include "engine/math/Numbers.h"

void VOKA_AudioSourceAutoDestroy::Created()
{
    source = node->Get<Source>();
    spawnRealtime = Clock::unscaledTime;
}

void VOKA_AudioSourceAutoDestroy::FadeOutAndDestroy(float seconds)
{
    if (fadeOutSecondsLeft >= 0) return;
    fadeOutSecondsLeft = fadeDuration = std::max(seconds, 0.01f);
    fadeStartVolume = source ? source->Volume() : 0;
    lastFadeRealtime = Clock::unscaledTime;
}

void VOKA_AudioSourceAutoDestroy::Frame()
{
    if (fadeOutSecondsLeft >= 0) {
        StepFade();
        if (fadeOutSecondsLeft <= 0) return Destroy(node);
    }
    if (!source) return Destroy(node);
    if (Audio::paused) return;
    if (source->IsPlaying()) {
        hasPlayed = true;
        return;
    }
    const float length = source->GetClip() ? source->GetClip()->Length() : 0;
    if (hasPlayed || Clock::unscaledTime - spawnRealtime >= length) Destroy(node);
}

void VOKA_AudioSourceAutoDestroy::StepFade()
{
    fadeOutSecondsLeft -= float(Clock::unscaledTime - lastFadeRealtime);
    lastFadeRealtime = Clock::unscaledTime;
    if (source) source->SetVolume(fadeStartVolume * Clamp01(fadeOutSecondsLeft / fadeDuration));
}

void VOKA_AudioSourceAutoDestroy::Disabled()
{
    if (!quitting) Destroy(node);
}
