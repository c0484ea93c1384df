#include "game/devtools/FrameRateHistory.h"
#include <algorithm>
#include <numeric>
#include <vector>

// It begins at the first frame's length: rising from 0 it would report ten times the true rate.
void FrameRateHistory::Smooth(float frameSeconds)
{
    deltaTime += (frameSeconds - deltaTime) * (deltaTime > 0 ? 0.1f : 1);
}

void FrameRateHistory::AddSample()
{
    fpsHistory.push_back(Current());
    if (fpsHistory.size() > mostSamples) fpsHistory.pop_front();
    averageFPS = std::accumulate(fpsHistory.begin(), fpsHistory.end(), 0.f) / float(fpsHistory.size());
}

void FrameRateHistory::UpdateExtremes()
{
    minFPS = std::min(minFPS, Current());
    maxFPS = std::max(maxFPS, Current());
    if (fpsHistory.size() < 10) return;
    std::vector<float> sorted(fpsHistory.begin(), fpsHistory.end());
    std::ranges::sort(sorted);
    fps1Percent = sorted[sorted.size() / 100];
    fpsPoint1Percent = sorted[sorted.size() / 1000];
}
