#pragma once
#include "engine/core/Component.h"

class Source;

// Removes the node of a one-shot sound once it has finished, or after a short fade. Counts in real time.
class VOKA_AudioSourceAutoDestroy : public Component {
public:
    // State
    Ref<Source> source;
    bool hasPlayed = false;   // it has been seen playing
    double spawnRealtime = 0; // s
    bool quitting = false;
    float fadeOutSecondsLeft = -1; // below 0: no fade
    float fadeStartVolume = 0;
    double lastFadeRealtime = 0; // s
    float fadeDuration = 0;      // s

    void FadeOutAndDestroy(float seconds);

    void Created() override;
    void Frame() override;
    void Disabled() override;
    void Quitting() override { quitting = true; }

    FIELDS(Component)

private:
    void StepFade();
};
