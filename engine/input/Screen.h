#pragma once
// The picture's size and the part of it that no notch or rounded corner covers.
#include "engine/math/Vec.h"

enum class Orientation : uint8_t { Portrait, PortraitUpsideDown, LandscapeLeft, LandscapeRight };

class Screen {
public:
    static int Width(); // pixels, as the renderer draws them
    static int Height();
    static Area SafeArea(); // pixels, origin bottom left; may be empty
    static Orientation Turned() { return turned; }
    static float Density() { return density; } // pixels per inch

    static void Change(int width, int height, Area safeArea = {}, Orientation = Orientation::LandscapeLeft);
    static void SetDensity(float pixelsPerInch);
    inline static bool hasNotch = false; // stands in for a phone's where the device names no safe area

private:
    inline static Area safeArea;
    inline static Orientation turned = Orientation::LandscapeLeft;
    inline static float density = 96;
};
