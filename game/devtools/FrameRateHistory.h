#pragma once
#include <deque>

// The smoothed frame rate, and what it was in the last frames.
class FrameRateHistory {
public:
    static constexpr size_t mostSamples = 300;

    float deltaTime = 0;          // s, smoothed
    std::deque<float> fpsHistory; // oldest first
    float averageFPS = 0;
    float minFPS = 999, maxFPS = 0;              // of those seen by UpdateExtremes
    float fps1Percent = 0, fpsPoint1Percent = 0; // the lows

    float Current() const { return deltaTime > 0 ? 1 / deltaTime : 0; }
    float FrameTime() const { return deltaTime * 1000; } // ms

    void Smooth(float frameSeconds);
    void AddSample();
    void UpdateExtremes();
};
