#pragma once
#include "engine/core/Clock.h"
#include "engine/math/Numbers.h"

// A key knows only full lock. On the move it starts softly, so that a tap changes lane and not the street. Whoever
// holds it steers as far as ever; whoever steers already, to either side, has all of it at once.
class KeySteering {
public:
    float Steer(float key, float speed) // -1, 0 or 1, once a frame; km/h
    {
        constexpr float softTime = 0.35f, fastEnough = 45; // s; km/h, from which it takes that long
        constexpr float forgets = 0.3f;                    // share of the time that it was held
        const float full = softTime * Clamp01(speed / fastEnough), frame = Clock::deltaTime;
        held = Clamp(held + (key != 0 ? frame : -frame * forgets), 0.f, full + frame / 2);
        return full > 0 ? key * Clamp01((held - frame / 2) / full) : key;
    }

private:
    float held = 0; // s
};
