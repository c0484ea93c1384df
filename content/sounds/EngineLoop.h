#pragma once
#include "content/sounds/Synthesis.h"

// A recording of a four-cylinder four-stroke engine at one speed.
struct EngineRecording {
    float rpm;
    bool underLoad; // throttle open; else it is pushed by the wheels
    float level;    // root mean square of the loop
};

// About two seconds that hold a whole number of cycles and repeat without a seam.
synthesis::Samples EngineLoop(const EngineRecording& recording);
