#include "engine/audio/PitchGlide.h"

#include <algorithm>
#include <chrono>

namespace {
constexpr float longestFrame = 0.1f; // s; after a longer one the pitch is not worth waiting for
constexpr std::chrono::milliseconds breath{8};
} // namespace

void PitchGlide::Jump(int player, float pitch)
{
    std::lock_guard lock(guard);
    pitches[player] = {pitch, pitch, 0};
    apply(player, pitch);
}

void PitchGlide::Aim(int player, float pitch)
{
    std::lock_guard lock(guard);
    pitches[player].aim = pitch;
    pitches[player].timeLeft = frameTime;
}

void PitchGlide::SetFrameTime(float time)
{
    std::lock_guard lock(guard);
    frameTime = std::min(time, longestFrame);
}

void PitchGlide::Step(float time)
{
    std::lock_guard lock(guard);
    for (int player = 0; player < most; player++) {
        Pitch& pitch = pitches[player];
        if (pitch.now == pitch.aim) continue;
        if (time < pitch.timeLeft) pitch.now += (pitch.aim - pitch.now) * time / pitch.timeLeft;
        else pitch.now = pitch.aim;
        pitch.timeLeft -= time;
        apply(player, pitch.now);
    }
}

void PitchGlide::StartThread()
{
    thread = std::jthread([this](std::stop_token stop) {
        for (auto last = std::chrono::steady_clock::now(); !stop.stop_requested();) {
            std::this_thread::sleep_for(breath);
            const auto now = std::chrono::steady_clock::now();
            Step(std::chrono::duration<float>(now - last).count());
            last = now;
        }
    });
}
