#pragma once
#include "content/sounds/Synthesis.h"

// The game's music: songs of 32 bars in two channels, played by code. Variants count from 0.
namespace music {
using synthesis::Samples;

Samples Garage(int variant);  // slow and warm
Samples Casual(int variant);  // for driving around
Samples Pursuit(int variant); // fast, in minor
} // namespace music
