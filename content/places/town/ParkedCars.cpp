#include "content/places/town/ParkedCars.h"
#include "engine/math/Rotation.h"

namespace {
struct Shape {
    float length, width, belt, roof; // m; belt = lower edge of the windows
    float hood, screen, back, tail;  // along the car from its nose: end of the hood, of the windscreen, of the roof, of the rear window
};
constexpr Shape shapes[] = {{4.5f, 1.78f, 0.92f, 1.44f, 1.25f, 2.0f, 3.35f, 3.95f},  // saloon
                            {3.9f, 1.72f, 0.95f, 1.50f, 1.0f, 1.65f, 3.25f, 3.75f},  // small car
                            {4.6f, 1.80f, 0.94f, 1.50f, 1.2f, 1.95f, 4.05f, 4.5f},   // estate
                            {4.9f, 1.95f, 1.15f, 2.05f, 0.7f, 1.45f, 4.8f, 4.88f}};  // van
constexpr Colour paints[] = {{0.86f, 0.87f, 0.88f, 1}, {0.60f, 0.62f, 0.65f, 1}, {0.24f, 0.25f, 0.28f, 1}, {0.62f, 0.16f, 0.14f, 1},
                             {0.20f, 0.34f, 0.56f, 1}, {0.44f, 0.50f, 0.44f, 1}, {0.76f, 0.70f, 0.58f, 1}, {0.92f, 0.92f, 0.90f, 1}};
constexpr Colour glass{0.16f, 0.19f, 0.22f, 1};
} // namespace

Vec3 AddParkedCar(ParkedCarMeshes& meshes, Vec3 foot, Quat rotation, Dice& dice)
{
    const Shape& s = dice.Pick(shapes);
    const Colour paint = dice.Pick(paints);
    const float w = s.width / 2, top = w * 0.76f, low = 0.22f;
    const auto z = [&](float fromNose) { return s.length / 2 - fromNose; };

    MeshBuilder& m = meshes.paint;
    m.At(foot, rotation);
    // The lower body, ring by ring from the tail to the nose.
    std::vector<std::vector<Vec3>> rings;
    const auto ring = [&](float at, float half, float bottom, float height) {
        rings.push_back({{-half, bottom, at}, {-half - 0.03f, (bottom + height) * 0.52f, at}, {-half * 0.93f, height, at},
                         {half * 0.93f, height, at}, {half + 0.03f, (bottom + height) * 0.52f, at}, {half, bottom, at}});
    };
    ring(z(s.length), w * 0.86f, low + 0.16f, s.belt - 0.12f), ring(z(s.length - 0.25f), w, low, s.belt);
    ring(z(s.hood), w, low, s.belt), ring(z(0.3f), w * 0.97f, low, s.belt - 0.16f), ring(z(0), w * 0.84f, low + 0.14f, s.belt - 0.32f);
    m.colour = paint;
    m.Loft(rings, true, true, 50);
    // Windows all round, a roof on top, pillars between them.
    const Vec3 a{w * 0.9f, s.belt, z(s.hood)}, b{top, s.roof, z(s.screen)}, c{top, s.roof, z(s.back)}, d{w * 0.9f, s.belt, z(s.tail)};
    const auto left = [](Vec3 p) { return Vec3{-p.x, p.y, p.z}; };
    m.Quad(left(c), left(b), b, c);
    m.colour = glass;
    m.Quad(a, b, left(b), left(a)).Quad(left(d), left(c), c, d);
    m.Quad(left(a), left(b), left(c), left(d)).Quad(d, c, b, a);
    m.colour = paint;
    for (const float side : {-1.f, 1.f}) {
        const float at = (b.z + c.z) * 0.5f, out = 0.012f;
        const Vec3 p{side * (w * 0.9f + out), s.belt, at + 0.06f}, q{side * (top + out), s.roof, at + 0.06f}, back{0, 0, -0.12f};
        if (side < 0) m.Quad(p, q, q + back, p + back);
        else m.Quad(p + back, q + back, q, p);
    }
    m.At({});

    MeshBuilder& plain = meshes.plain;
    const int sides = plain.smoothSides;
    plain.smoothSides = 9;
    for (const float side : {-1.f, 1.f})
        for (const float axle : {0.8f, s.length - 0.85f}) {
            plain.colour = {0.16f, 0.16f, 0.17f, 1};
            const Vec2 tyre[] = {{0.31f, -0.1f}, {0.3f, 0.11f}, {0.2f, 0.11f}};
            plain.At(foot + rotation * Vec3{side * (w - 0.08f), 0.31f, z(axle)}, rotation * Euler(0, 0, -90 * side)).Lathe(tyre, 30);
            plain.colour = {0.66f, 0.67f, 0.69f, 1};
            const Vec2 rim[] = {{0.21f, 0.105f}, {0, 0.07f}};
            plain.Lathe(rim, 30);
        }
    plain.At(foot, rotation);
    for (const float side : {-1.f, 1.f}) {
        plain.colour = {0.95f, 0.95f, 0.92f, 1};
        plain.Box({0.32f, 0.13f, 0.06f}, {side * w * 0.62f, s.belt - 0.34f, z(0.03f)});
        plain.colour = {0.66f, 0.12f, 0.10f, 1};
        plain.Box({0.3f, 0.14f, 0.06f}, {side * w * 0.66f, s.belt - 0.22f, z(s.length - 0.03f)});
    }
    plain.At({});
    plain.smoothSides = sides;
    return {s.width, s.roof, s.length};
}
