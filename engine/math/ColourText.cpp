#include "engine/math/ColourText.h"

#include "engine/math/Numbers.h"

static void AppendChannel(std::string& text, float channel)
{
    const int byte = RoundToInt(Clamp01(channel) * 255.f);
    text += "0123456789ABCDEF"[byte >> 4];
    text += "0123456789ABCDEF"[byte & 15];
}

std::string Hex(Colour colour)
{
    std::string text;
    AppendChannel(text, colour.r);
    AppendChannel(text, colour.g);
    AppendChannel(text, colour.b);
    return text;
}

Colour FromHsv(float hue, float saturation, float value)
{
    const float sector = (hue >= 1.f ? 0.f : Clamp01(hue)) * 6.f;
    const float s = Clamp01(saturation), v = Clamp01(value);
    const int whole = TruncToInt(sector);
    const float part = sector - static_cast<float>(whole);
    const float low = v * (1 - s), falling = v * (1 - s * part), rising = v * (1 - s * (1 - part));
    switch (whole) {
    case 0: return {v, rising, low, 1};
    case 1: return {falling, v, low, 1};
    case 2: return {low, v, rising, 1};
    case 3: return {low, falling, v, 1};
    case 4: return {rising, low, v, 1};
    default: return {v, low, falling, 1};
    }
}
