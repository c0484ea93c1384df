#include "content/places/Surfaces.h"
#include "engine/math/Noise.h"
#include "engine/math/Numbers.h"
#include "engine/render/Material.h"
#include "engine/render/Texture.h"

#include <vector>

namespace {
uint8_t Byte(float x) { return uint8_t(Clamp01(x) * 255 + 0.5f); }

float Speckle(int x, int y) // 0..1 without any pattern
{
    uint32_t h = uint32_t(x) * 0x9e3779b1u ^ uint32_t(y) * 0x85ebca6bu;
    h = (h ^ h >> 15) * 0x2c1b3c6du;
    h = (h ^ h >> 12) * 0x297a2d39u;
    return float((h ^ h >> 15) & 0xffff) / 65535.f;
}

float Cloudy(float x, float y, float period) // smooth noise, 0..1, repeats after `period`
{
    const float s = x / period, t = y / period;
    return Lerp(Lerp(Noise(x, y), Noise(x - period, y), s), Lerp(Noise(x, y - period), Noise(x - period, y - period), s), t);
}

template<class F> Ref<Texture> Paint(int size, F&& shade) // shade(x, y) gives the brightness
{
    std::vector<uint8_t> pixels;
    pixels.reserve(size_t(size) * size * 4);
    for (int y = 0; y < size; ++y)
        for (int x = 0; x < size; ++x) {
            const uint8_t grey = Byte(shade(x, y));
            pixels.insert(pixels.end(), {grey, grey, grey, 255});
        }
    const Ref<Texture> picture = Texture::Create(size, size, pixels);
    picture->wrap = Texture::Wrap::Repeat;
    picture->mipLevels = true;
    return picture;
}

Ref<Material> Textured(Ref<Texture> picture, float uvScale)
{
    const Ref<Material> material = Material::Create("Lit");
    material->Set("_BaseMap", picture);
    material->Set("_Tiling", Colour{uvScale, uvScale, 0, 0});
    return material;
}
} // namespace

Ref<Material> surfaces::Ground()
{
    static Ref<Material> material;
    if (!material)
        material = Textured(Paint(256, [](int x, int y) {
            const float soft = Cloudy(float(x) / 32, float(y) / 32, 8) - 0.5f;
            return 0.9f + soft * 0.12f + (Speckle(x, y) - 0.5f) * 0.16f;
        }), 0.5f);
    return material;
}

Ref<Material> surfaces::Field()
{
    static Ref<Material> material;
    if (!material)
        material = Textured(Paint(1024, [](int x, int y) {
            const auto fromLine = [](int p) { return std::abs((p + 128) % 256 - 128); }; // pixels of 4 cm
            const float line = fromLine(x) < 2 || fromLine(y) < 2 ? 0.2f : 0;
            const float soft = Cloudy(float(x) / 64, float(y) / 64, 16) - 0.5f;
            return 0.42f + soft * 0.05f + (Speckle(x, y) - 0.5f) * 0.07f + line;
        }), 1 / 40.f);
    return material;
}

Ref<Material> surfaces::Gloss()
{
    static Ref<Material> material;
    if (!material) {
        material = Material::Create("Lit");
        material->Set("_Smoothness", 0.75f);
    }
    return material;
}
