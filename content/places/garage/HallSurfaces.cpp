#include "content/places/garage/HallSurfaces.h"
#include "content/places/garage/Hall.h"
#include "content/places/town/Dice.h"
#include "engine/math/Noise.h"
#include "engine/math/Numbers.h"
#include "engine/render/Material.h"
#include "engine/render/PaintedTexture.h"

namespace {
constexpr float bayWidth = 4.4f; // m

// `at` gets metres from the middle of the lower edge.
Ref<Material> Painted(Vec2 metres, int width, int height, Colour (*at)(Vec2))
{
    const Ref<Texture> picture = PaintedTexture(width, height, [&](int x, int y) {
        return at({((float(x) + 0.5f) / float(width) - 0.5f) * metres.x, (float(y) + 0.5f) / float(height) * metres.y});
    });
    const Ref<Material> material = Material::Create("Unlit");
    material->Set("_BaseMap", picture);
    return material;
}

float Squared(float x) { return x * x; }
float OffLine(float x, float every) { return std::fabs(x / every - std::round(x / every)) * every; }

// A warm lamp below the beam, and the cold strips on the posts.
Colour LitWall(Colour wall, Vec2 p)
{
    const float below = 4.05f - p.y;
    const float cone = below > 0 ? std::exp(-Squared(p.x / (0.3f + 0.5f * below))) * Clamp01(below * 5) : 0;
    const float warm = cone * 1.25f / (1 + 0.22f * below * below);
    const float cold = 0.4f * std::exp((std::fabs(p.x) - bayWidth / 2) * 1.7f) * Clamp01(below + 0.6f);
    const float dark = Lerp(0.55f, 1.f, Clamp01(p.y * 2)) * Lerp(0.35f, 1.f, Clamp01(below * 0.5f + 0.8f));
    return {wall.r * (0.42f + warm + cold * 0.75f) * dark, wall.g * (0.42f + warm * 0.88f + cold * 0.95f) * dark,
            wall.b * (0.46f + warm * 0.68f + cold * 1.25f) * dark, 1};
}

Colour BrickAt(Vec2 p)
{
    constexpr Vec2 brick{bayWidth / 14, 0.11f};
    const int row = int(p.y / brick.y);
    const float x = p.x + bayWidth + brick.x / 2 * float(row % 2);
    Dice dice(uint32_t(row * 131 + int(x / brick.x)));
    const float tone = dice.Range(0.72f, 1.1f) * (0.75f + 0.5f * Noise(x * 1.3f, p.y * 1.3f));
    const float joint = Clamp01(1.3f - std::min(OffLine(x, brick.x), OffLine(p.y, brick.y)) / 0.011f);
    const Colour clay{0.46f * tone, dice.Range(0.25f, 0.29f) * tone, 0.21f * tone, 1};
    return LitWall(Lerp(clay, Colour{0.17f, 0.16f, 0.155f, 1}, joint), p);
}

Colour ConcreteAt(Vec2 p)
{
    const float joint = Clamp01(1.2f - std::min(OffLine(p.x, 2.2f), OffLine(p.y - 0.2f, 1)) / 0.014f);
    const float tone =
        (0.8f + 0.26f * Noise(p.x * 0.9f + 7, p.y * 0.9f) + 0.12f * Noise(p.x * 9 + 30, p.y * 5)) * (1 - 0.4f * joint);
    const Colour paint = p.y < 1.08f  ? Colour{0.2f, 0.22f, 0.26f, 1}
                         : p.y < 1.2f ? Colour{0.95f, 0.46f, 0.05f, 1}
                                      : Colour{0.42f, 0.43f, 0.45f, 1};
    return LitWall(paint * tone, p);
}

Colour FloorAt(Vec2 p)
{
    p.y -= hallHalf;
    const float radius = Length(p), toWall = hallHalf - std::max(std::fabs(p.x), std::fabs(p.y));
    const float stain = Noise(p.x * 0.7f + 20, p.y * 0.7f + 20);
    const float joint = Clamp01(1.2f - std::min(OffLine(p.x + 1.1f, 2.2f), OffLine(p.y + 1.1f, 2.2f)) / 0.03f);
    const float light = (0.13f + 0.2f * std::exp(-Squared(radius / 6.5f))) * Lerp(0.5f, 1.f, Clamp01(toWall * 0.8f));
    const float tone = light * (0.86f + 0.28f * stain) * (1 - 0.3f * joint);
    const float ring = 0.34f * std::exp(-std::max(radius - 3.25f, 0.f) * 3.2f);
    const float line = Clamp01(1.6f - std::fabs(toWall - 2.1f) / 0.05f) * 0.26f; // keeps the way along the walls free
    return {tone + ring + line, tone * 1.02f + ring * 0.36f + line * 0.75f, tone * 1.12f, 0.62f + 0.16f * stain};
}
} // namespace

Ref<Material> hall_surfaces::Bricks()
{
    static const Ref<Material> material = Painted({bayWidth, hallWallHeight}, 336, 512, BrickAt);
    return material;
}

Ref<Material> hall_surfaces::Concrete()
{
    static const Ref<Material> material = Painted({bayWidth, hallWallHeight}, 256, 400, ConcreteAt);
    return material;
}

Ref<Material> hall_surfaces::Floor()
{
    static const Ref<Material> material = Painted({2 * hallHalf, 2 * hallHalf}, 640, 640, FloorAt);
    material->blend = Blend::Alpha;
    return material;
}

Ref<Material> hall_surfaces::Things()
{
    static const Ref<Material> material = Material::Create("Lit");
    material->Set("_Smoothness", 0.25f);
    return material;
}

Ref<Material> hall_surfaces::Lamps()
{
    static const Ref<Material> material = Material::Create("Unlit");
    material->Set("_BaseColor", Colour{2, 2, 2, 1});
    return material;
}
