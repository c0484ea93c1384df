#include "content/screens/Skyline.h"
#include "engine/math/Numbers.h"

namespace {
struct Palette {
    Colour top, middle, horizon, sun, near, window;
    float sunHeight, lit; // of the picture's height; share of the windows
};
constexpr Palette palettes[] = {{{0.16f, 0.42f, 0.8f},
                                 {0.42f, 0.68f, 0.93f},
                                 {0.82f, 0.91f, 0.97f},
                                 {1, 0.97f, 0.82f},
                                 {0.2f, 0.29f, 0.42f},
                                 {0.62f, 0.78f, 0.93f},
                                 0.78f,
                                 0.8f},
                                {{0.04f, 0.05f, 0.13f},
                                 {0.3f, 0.14f, 0.3f},
                                 {1, 0.5f, 0.16f},
                                 {1, 0.82f, 0.5f},
                                 {0.035f, 0.035f, 0.07f},
                                 {1, 0.76f, 0.38f},
                                 0.43f,
                                 0.22f},
                                {{0.01f, 0.015f, 0.06f},
                                 {0.05f, 0.08f, 0.22f},
                                 {0.2f, 0.24f, 0.46f},
                                 {0.86f, 0.9f, 1},
                                 {0.02f, 0.025f, 0.06f},
                                 {1, 0.82f, 0.45f},
                                 0.78f,
                                 0.38f}};
constexpr float street = 0.16f; // the height at which houses stand

float Chance(int a, int b) // 0 to 1, always the same
{
    uint32_t h = uint32_t(a) * 374761393u + uint32_t(b) * 668265263u;
    h = (h ^ h >> 13) * 1274126177u;
    return float((h ^ h >> 16) & 0xffff) / 65536;
}

Colour Faded(Colour c, float alpha) { return {c.r, c.g, c.b, alpha}; }

// Draws in heights of the picture, from its lower left corner.
struct Pen {
    UiMesh& mesh;
    Area frame;

    float Width() const { return frame.width / frame.height; }
    UiMesh::Corner At(float x, float y, Colour colour) const
    {
        const Vec2 inside{Clamp(x, 0.f, Width()), Clamp01(y)};
        return {Vec2{frame.x, frame.y} + inside * frame.height, {}, UiMesh::Pack(colour)};
    }
    void Box(Area a, Colour below, Colour above) const
    {
        const float right = a.x + a.width, top = a.y + a.height;
        mesh.Quad(At(a.x, a.y, below), At(a.x, top, above), At(right, top, above), At(right, a.y, below));
    }
    void Box(Area a, Colour colour) const { Box(a, colour, colour); }
    void Ring(Vec2 centre, float inner, float outer, Colour inside, Colour outside) const
    {
        constexpr int steps = 48;
        const auto at = [&](int step, float radius, Colour colour) {
            const float angle = float(step) * 2 * pi / steps;
            return At(centre.x + std::cos(angle) * radius, centre.y + std::sin(angle) * radius, colour);
        };
        for (int i = 0; i < steps; ++i)
            mesh.Quad(at(i, inner, inside), at(i, outer, outside), at(i + 1, outer, outside), at(i + 1, inner, inside));
    }
};

void DrawSky(const Pen& pen, const Palette& look, bool stars)
{
    pen.Box({0, 0, pen.Width(), 0.25f}, look.horizon);
    pen.Box({0, 0.25f, pen.Width(), 0.33f}, look.horizon, look.middle);
    pen.Box({0, 0.58f, pen.Width(), 0.42f}, look.middle, look.top);
    const float dot = std::max(0.002f, 1.5f / pen.frame.height);
    for (int i = 0; stars && i < 70; ++i) {
        const float high = Chance(i, 2);
        pen.Box({Chance(i, 1) * pen.Width(), 0.6f + 0.4f * high, dot, dot}, {1, 1, 1, 0.15f + 0.7f * high});
    }
    const Vec2 sun{pen.Width() * 0.72f, look.sunHeight};
    pen.Ring(sun, 0.07f, 0.2f, Faded(look.sun, 0.3f), Faded(look.sun, 0));
    pen.Ring(sun, 0.068f, 0.074f, look.sun, Faded(look.sun, 0));
    pen.Ring(sun, 0, 0.068f, look.sun, look.sun);
}

void DrawWindows(const Pen& pen, const Palette& look, Area house, int number, float strength)
{
    const float step = std::max(0.014f, 7 / pen.frame.height);
    const int columns = int(house.width / step - 0.6f), floors = int(house.height / (step * 1.3f) - 0.6f);
    const float left = house.x + (house.width - (float(columns) - 0.5f) * step) / 2;
    for (int i = 0; i < columns * floors; ++i) {
        if (Chance(number, 100 + i) > look.lit) continue;
        const Vec2 at{left + float(i % columns) * step, house.y + (float(i / columns) + 0.5f) * step * 1.3f};
        pen.Box({at.x, at.y, step * 0.5f, step * 0.6f},
                Faded(look.window, strength * (0.45f + 0.55f * Chance(number, 900 + i))));
    }
}

void DrawRow(const Pen& pen, const Palette& look, int row) // 0 is the farthest
{
    constexpr float haze[] = {0.5f, 0.22f, 0}, tallest[] = {0.34f, 0.27f, 0.17f};
    const Colour wall = Lerp(look.near, Lerp(look.horizon, look.middle, 0.45f), haze[row]);
    int number = row * 1000;
    for (float x = -0.03f; x < pen.Width(); ++number) {
        const float high = Chance(number, 4);
        const Area house{x, street, 0.055f + 0.07f * Chance(number, 3), tallest[row] * (0.35f + 0.65f * high)};
        pen.Box(house, Lerp(wall, look.horizon, haze[row] * 0.4f), wall);
        const Vec2 roof{x + house.width / 2, street + house.height};
        if (high > 0.55f) pen.Box({roof.x - house.width / 4, roof.y, house.width / 2, 0.016f}, wall);
        if (high > 0.8f) pen.Box({roof.x - 0.002f, roof.y, 0.004f, 0.06f}, wall);
        if (row > 0) DrawWindows(pen, look, house, number, row == 1 ? 0.5f : 1);
        x += house.width + 0.014f * Chance(number, 5);
    }
}

void DrawRoad(const Pen& pen, const Palette& look)
{
    const Colour dark = Lerp(look.near, Colour{0, 0, 0, 1}, 0.45f);
    pen.Box({0, 0, pen.Width(), street}, dark, Lerp(dark, look.horizon, 0.1f));
    pen.Box({0, street - 0.006f, pen.Width(), 0.006f}, Faded(look.horizon, 0.3f));
    for (float x = 0.03f; x < pen.Width(); x += 0.2f) pen.Box({x, 0.105f, 0.09f, 0.005f}, {1, 1, 1, 0.3f});
}
} // namespace

void Skyline::Build(UiMesh& mesh)
{
    const Pen pen{mesh, Rect().Rect()};
    if (pen.frame.height < 1) return;
    const Palette& look = palettes[int(hour)];
    DrawSky(pen, look, hour != Hour::Day);
    for (int row = 0; row < 3; ++row) DrawRow(pen, look, row);
    DrawRoad(pen, look);
}

Ref<Skyline> NewSkyline(Ref<Node> parent, Skyline::Hour hour)
{
    const Ref<Skyline> picture = NewRect("Skyline", parent)->node->Add<Skyline>();
    picture->hour = hour;
    picture->catchesPointer = false;
    picture->Rect().Fill();
    return picture;
}
