#pragma once
#include "engine/math/Vec.h"

#include <string>

std::string Hex(Colour colour);                           // RRGGBB, upper case, channels clamped
Colour FromHsv(float hue, float saturation, float value); // each 0..1
