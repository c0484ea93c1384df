#include "engine/input/Screen.h"
#include <algorithm>

void Screen::Change(int newWidth, int newHeight, Area safe, Orientation orientation)
{
    width = std::max(1, newWidth);
    height = std::max(1, newHeight);
    safeArea = safe;
    if (hasNotch && safe.width <= 0) { // held across: a notch on one side, the same room on the other, a bar below
        const float side = width * 0.045f, bar = height * 0.03f;
        safeArea = {side, bar, width - 2 * side, height - bar};
    }
    turned = orientation;
}

void Screen::SetDensity(float pixelsPerInch) { density = pixelsPerInch > 0 ? pixelsPerInch : 96; }
