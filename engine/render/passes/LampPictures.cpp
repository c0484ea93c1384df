#include "engine/render/passes/LampPictures.h"

#include "engine/math/Numbers.h"
#include "engine/render/Texture.h"

#include <cmath>
#include <vector>

template<class Alpha> static Ref<Texture> WhiteSpot(const Alpha& alpha) // of the place (-1 to 1) and the way to the rim
{
    constexpr int size = 64;
    std::vector<uint8_t> pixels(size * size * 4, 255);
    for (int y = 0; y < size; ++y)
        for (int x = 0; x < size; ++x) {
            const float u = (float(x) + 0.5f) / size * 2 - 1, v = (float(y) + 0.5f) / size * 2 - 1;
            const float rim = Clamp01(1 - std::sqrt(u * u + v * v));
            pixels[size_t(y * size + x) * 4 + 3] = uint8_t(Clamp01(alpha(u, v, rim)) * 255);
        }
    return Texture::Create(size, size, pixels);
}

Ref<Texture> SoftDot()
{
    return WhiteSpot([](float, float, float rim) { return SmoothStep(0, 1, rim); });
}

Ref<Texture> LampStar()
{
    return WhiteSpot([](float u, float v, float rim) {
        const float r = std::sqrt(u * u + v * v);
        const float streak = std::max(0.f, 1 - std::fabs(v) * 14) * Clamp01(1 - std::fabs(u)) * 0.35f;
        return 0.55f * rim * rim * rim + 0.45f * Clamp01(1 - r * 4) + streak * rim;
    });
}
