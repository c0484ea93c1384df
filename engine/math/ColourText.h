#pragma once
#include "engine/math/Vec.h"

#include <string>
#include <string_view>

std::string Hex(Colour colour);                           // RRGGBB, upper case, channels clamped
bool FromHex(std::string_view text, Colour& out);         // "#RRGGBB", "RRGGBB", with AA or without
Colour FromHsv(float hue, float saturation, float value); // each 0..1
void ToHsv(Colour colour, float& hue, float& saturation, float& value);
