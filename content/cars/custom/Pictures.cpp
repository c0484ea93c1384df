#include "content/cars/custom/Pictures.h"
#include "engine/math/Numbers.h"
#include "engine/render/Material.h"
#include "engine/render/PaintedTexture.h"
#include <array>
#include <cmath>
#include <span>

namespace {

constexpr Colour clear{1, 1, 1, 0}, white{0.95f, 0.95f, 0.93f, 1}, black{0.04f, 0.04f, 0.05f, 1};

// Points lie between -1 and 1 in both directions.
bool Inside(std::span<const Vec2> outline, Vec2 p)
{
    bool inside = false;
    for (size_t i = 0, j = outline.size() - 1; i < outline.size(); j = i++) {
        const Vec2 a = outline[i], b = outline[j];
        if ((a.y > p.y) != (b.y > p.y) && p.x < (b.x - a.x) * (p.y - a.y) / (b.y - a.y) + a.x) inside = !inside;
    }
    return inside;
}

Colour Number(Vec2 p) // a seven on a white disc
{
    constexpr Vec2 seven[] = {{-0.4f, 0.55f},  {0.42f, 0.55f}, {0.42f, 0.34f}, {0.06f, -0.56f},
                              {-0.2f, -0.56f}, {0.13f, 0.31f}, {-0.4f, 0.31f}};
    const float radius = Length(p);
    if (radius > 0.95f) return clear;
    if (radius > 0.88f || Inside(seven, p)) return black;
    return white;
}

Colour Star(Vec2 p)
{
    static const auto star = [] {
        std::array<Vec2, 10> corners;
        for (int i = 0; i < 10; ++i) {
            const float angle = float(i) * pi / 5, radius = i % 2 ? 0.38f : 0.95f;
            corners[size_t(i)] = {std::sin(angle) * radius, std::cos(angle) * radius};
        }
        return corners;
    }();
    if (!Inside(star, p)) return clear;
    return Inside(star, p / 0.82f) ? Colour{1, 0.76f, 0.08f, 1} : black;
}

Colour Bolt(Vec2 p)
{
    constexpr Vec2 bolt[] = {{0.12f, 0.95f}, {-0.55f, -0.08f}, {-0.08f, -0.08f}, {-0.3f, -0.95f},
                             {0.55f, 0.2f},  {0.1f, 0.2f},     {0.42f, 0.95f}};
    if (!Inside(bolt, p)) return clear;
    return {1, 0.35f + 0.5f * (p.y * 0.5f + 0.5f), 0.05f, 1};
}

Colour Chequers(Vec2 p) // they thin out towards both ends
{
    constexpr float squares = 5;
    const Vec2 at = p * squares;
    const float size = Clamp01(1.35f - std::fabs(p.x) * 1.1f) * 0.5f;
    const Vec2 within{at.x - std::floor(at.x) - 0.5f, at.y - std::floor(at.y) - 0.5f};
    if (std::max(std::fabs(within.x), std::fabs(within.y)) > size || std::fabs(p.y) > 0.6f) return clear;
    return (int(std::floor(at.x)) + int(std::floor(at.y))) % 2 ? black : white;
}

Colour PoliceBand(Vec2 p) // two rows of blue and yellow blocks
{
    if (std::fabs(p.y) > 0.94f || std::fabs(p.x) > 0.99f) return clear;
    const bool blue = (int((p.x + 1) * 3.5f) + (p.y > 0)) % 2 == 0;
    return blue ? Colour{0.04f, 0.16f, 0.62f, 1} : Colour{0.93f, 0.9f, 0.1f, 1};
}

Colour Glow(Vec2 p) // strongest below the car's edges
{
    const float far = std::pow(std::pow(std::fabs(p.x), 4.f) + std::pow(std::fabs(p.y), 4.f), 0.25f);
    const float light = Clamp01((1 - far) / 0.45f);
    return {light, light, light, light};
}

// Each pixel is the mean of 3 x 3 places.
Ref<Texture> Paint(Colour (*at)(Vec2), int size)
{
    constexpr int parts = 3;
    const auto place = [&](int pixel, int part) {
        return (float(pixel) + (float(part) + 0.5f) / parts) * 2 / float(size) - 1;
    };
    return PaintedTexture(size, size, [&](int x, int y) {
        Colour sum{0, 0, 0, 0};
        for (int i = 0; i < parts * parts; ++i) {
            const Colour c = at({place(x, i % parts), place(y, i / parts)});
            sum = sum + Colour{c.r * c.a, c.g * c.a, c.b * c.a, c.a};
        }
        const float share = sum.a > 0 ? 1 / sum.a : 0;
        return Colour{sum.r * share, sum.g * share, sum.b * share, sum.a / (parts * parts)};
    });
}

Ref<Material> NewDecal(const char* name, Ref<Texture> picture)
{
    const Ref<Material> material = Material::Create("Decal");
    material->name = name;
    material->blend = Blend::Alpha;
    material->Set("_Intensity", 1.f);
    if (picture) material->Set("Base_Map", picture);
    return material;
}

Ref<Material> NewNeon(const char* name, Ref<Texture> glow, Colour colour)
{
    const Ref<Material> material = NewDecal(name, glow);
    material->blend = Blend::Additive;
    material->Set("_BaseColor", colour);
    return material;
}

} // namespace

const std::vector<Ref<Material>>& DecalMaterials()
{
    constexpr int size = 256;
    static const std::vector<Ref<Material>> all{
        NewDecal("Number", Paint(Number, size)), NewDecal("Star", Paint(Star, size)),
        NewDecal("Bolt", Paint(Bolt, size)), NewDecal("Chequers", Paint(Chequers, size))};
    return all;
}

const std::vector<Ref<Material>>& NeonMaterials()
{
    static const Ref<Texture> glow = Paint(Glow, 128);
    static const std::vector<Ref<Material>> all{
        NewNeon("Blue", glow, {0.1f, 0.35f, 1, 1}), NewNeon("Green", glow, {0.1f, 1, 0.25f, 1}),
        NewNeon("Violet", glow, {0.7f, 0.1f, 1, 1}), NewNeon("Red", glow, {1, 0.08f, 0.05f, 1})};
    return all;
}

Ref<Material> PoliceDecal()
{
    static const Ref<Material> band = NewDecal("Police", Paint(PoliceBand, 128));
    return band;
}

Ref<Material> EmptyDecal()
{
    static const Ref<Material> empty = NewDecal("decal_Null", {});
    return empty;
}

Ref<Material> EmptyNeon()
{
    static const Ref<Material> empty = NewDecal("neon_Null", {});
    return empty;
}
