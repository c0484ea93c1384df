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

static int Digit(char c)
{
    if (c >= '0' && c <= '9') return c - '0';
    if (c >= 'a' && c <= 'f') return c - 'a' + 10;
    if (c >= 'A' && c <= 'F') return c - 'A' + 10;
    return -1;
}

bool FromHex(std::string_view text, Colour& out)
{
    if (text.starts_with('#')) text.remove_prefix(1);
    if (text.size() != 6 && text.size() != 8) return false;
    float channels[4] = {0, 0, 0, 1};
    for (size_t i = 0; i < text.size() / 2; i++) {
        const int high = Digit(text[i * 2]), low = Digit(text[i * 2 + 1]);
        if (high < 0 || low < 0) return false;
        channels[i] = static_cast<float>(high * 16 + low) / 255.f;
    }
    out = {channels[0], channels[1], channels[2], channels[3]};
    return true;
}

Colour FromHsv(float hue, float saturation, float value)
{
    const float sector = (hue >= 1.f ? 0.f : Clamp01(hue)) * 6.f;
    const float s = Clamp01(saturation), v = Clamp01(value);
    const int whole = TruncToInt(sector);
    const float part = sector - static_cast<float>(whole);
    const float low = v * (1 - s), falling = v * (1 - s * part), rising = v * (1 - s * (1 - part));
    switch (whole) {
    case 0:
        return {v, rising, low, 1};
    case 1:
        return {falling, v, low, 1};
    case 2:
        return {low, v, rising, 1};
    case 3:
        return {low, falling, v, 1};
    case 4:
        return {rising, low, v, 1};
    default:
        return {v, low, falling, 1};
    }
}

void ToHsv(Colour colour, float& hue, float& saturation, float& value)
{
    const float high = std::max({colour.r, colour.g, colour.b}), low = std::min({colour.r, colour.g, colour.b});
    const float range = high - low;
    value = high;
    saturation = high > 0 ? range / high : 0.f;
    if (range <= 0)
        hue = 0;
    else if (high == colour.r)
        hue = Repeat((colour.g - colour.b) / range, 6.f) / 6.f;
    else if (high == colour.g)
        hue = ((colour.b - colour.r) / range + 2.f) / 6.f;
    else
        hue = ((colour.r - colour.g) / range + 4.f) / 6.f;
}
