#pragma once
// The picture's size and the part of it that no notch or rounded corner covers.
#include "engine/math/Vec.h"

enum class Orientation : uint8_t { Portrait, PortraitUpsideDown, LandscapeLeft, LandscapeRight };

class Screen {
public:
    static int Width();                 // pixels
    static int Height();
    static Area SafeArea();             // pixels, origin bottom left; may be empty
    static Orientation Turned();
    static float Density();             // pixels per inch, 96 where the device does not tell
};
