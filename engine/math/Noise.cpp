#include "engine/math/Noise.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>

// A fixed shuffle of 0..255, made once by a small generator.
static constexpr std::array<uint8_t, 256> shuffled = [] {
    std::array<uint8_t, 256> table{};
    for (int i = 0; i < 256; i++) table[static_cast<size_t>(i)] = static_cast<uint8_t>(i);
    uint32_t state = 2463534242u;
    for (uint32_t i = 255; i > 0; i--) {
        state ^= state << 13, state ^= state >> 17, state ^= state << 5;
        const uint32_t other = state % (i + 1);
        const uint8_t kept = table[i];
        table[i] = table[other];
        table[other] = kept;
    }
    return table;
}();

static float Corner(int x, int y, float dx, float dy)
{
    const uint8_t hash = shuffled[(shuffled[static_cast<size_t>(x & 255)] + y) & 255];
    const float half = 0.70710678f;
    switch (hash & 7) {
    case 0: return dx;
    case 1: return -dx;
    case 2: return dy;
    case 3: return -dy;
    case 4: return (dx + dy) * half;
    case 5: return (dx - dy) * half;
    case 6: return (dy - dx) * half;
    default: return -(dx + dy) * half;
    }
}

static float Fade(float t) { return t * t * t * (t * (t * 6 - 15) + 10); }

float Noise(float x, float y)
{
    if (!std::isfinite(x) || !std::isfinite(y)) return 0.5f;
    const float floorX = std::floor(x), floorY = std::floor(y);
    const int cellX = static_cast<int>(std::fmod(floorX, 256.f)), cellY = static_cast<int>(std::fmod(floorY, 256.f));
    const float dx = x - floorX, dy = y - floorY, u = Fade(dx), v = Fade(dy);
    const float near = std::lerp(Corner(cellX, cellY, dx, dy), Corner(cellX + 1, cellY, dx - 1, dy), u);
    const float far = std::lerp(Corner(cellX, cellY + 1, dx, dy - 1), Corner(cellX + 1, cellY + 1, dx - 1, dy - 1), u);
    // One octave of unit gradients reaches +-0.71: stretched to the whole range.
    return std::clamp(0.5f + std::lerp(near, far, v) * 0.70710678f, 0.f, 1.f);
}
