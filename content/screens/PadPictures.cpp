#include "content/screens/PadPictures.h"
#include "content/screens/Drawing.h"
#include "engine/render/Texture.h"

using namespace shape;

namespace {
constexpr float stroke = 0.13f;

template<class Sign> Ref<Sprite> Round(Sign&& sign) // a round button with a sign in it
{
    Drawing d(64);
    d.Add([](Vec2 p) { return Circle(p, {}, 0.92f); });
    return d.Cut(sign).Finish();
}
Ref<Sprite> Round(const char* letter)
{
    return Round([=](Vec2 p) { return Text(p, letter, {}, 0.9f, 0.17f); });
}

Ref<Sprite> Plate(const char* letters, float top) // shoulders are flat, triggers high
{
    Drawing d(64);
    d.Add([=](Vec2 p) { return Rounded(p, {0, (top - 0.62f) / 2}, {0.92f, (top + 0.62f) / 2}, 0.24f); });
    return d.Cut([=](Vec2 p) { return Text(p, letters, {0, (top - 0.62f) / 2}, 0.66f, stroke); }).Finish();
}

Ref<Sprite> Cross(Vec2 arm) // one arm lit; none: all
{
    const float rest = arm.x == 0 && arm.y == 0 ? 1 : 0.35f;
    Drawing d(64);
    d.Add(
        [](Vec2 p) {
            return std::min(Rounded(p, {}, {0.86f, 0.3f}, 0.08f), Rounded(p, {}, {0.3f, 0.86f}, 0.08f));
        },
        rest);
    if (rest < 1) d.Add([=](Vec2 p) { return Rounded(p, arm * 0.56f, {0.3f, 0.3f}, 0.08f); });
    return d.Finish();
}

Ref<Sprite> Stick(const char* letter, bool pressed)
{
    Drawing d(64);
    d.Add([](Vec2 p) { return Ring(p, {}, 0.84f, 0.12f); });
    d.Add([](Vec2 p) { return Circle(p, {}, 0.62f); });
    d.Cut([=](Vec2 p) { return Text(p, letter, {0, pressed ? 0.1f : 0}, 0.6f, 0.14f); });
    if (pressed) d.Cut([](Vec2 p) { return Triangle(p, {-0.2f, -0.3f}, {0.2f, -0.3f}, {0, -0.5f}); });
    return d.Finish();
}

void AddCommon(VOKA_GamepadIcons::GamepadIcons& icons)
{
    icons.dpad = Cross({});
    icons.dpadUp = Cross({0, 1});
    icons.dpadDown = Cross({0, -1});
    icons.dpadLeft = Cross({-1, 0});
    icons.dpadRight = Cross({1, 0});
    icons.leftStick = Stick("L", false);
    icons.rightStick = Stick("R", false);
    icons.leftStickPress = Stick("L", true);
    icons.rightStickPress = Stick("R", true);
    icons.startButton = Round([](Vec2 p) {
        float lines = infinity;
        for (const float y : {-0.3f, 0.f, 0.3f}) lines = std::min(lines, Line(p, {-0.4f, y}, {0.4f, y}, 0.13f));
        return lines;
    });
    icons.selectButton = Round([](Vec2 p) {
        const auto window = [&](Vec2 at) { return std::fabs(Rounded(p, at, {0.3f, 0.24f})) - 0.05f; };
        return std::min(window({-0.12f, 0.12f}), window({0.14f, -0.14f}));
    });
}
} // namespace

VOKA_GamepadIcons::GamepadIcons XboxPictures()
{
    VOKA_GamepadIcons::GamepadIcons icons;
    AddCommon(icons);
    icons.buttonSouth = Round("A");
    icons.buttonEast = Round("B");
    icons.buttonWest = Round("X");
    icons.buttonNorth = Round("Y");
    icons.leftShoulder = Plate("LB", 0.3f);
    icons.rightShoulder = Plate("RB", 0.3f);
    icons.leftTrigger = Plate("LT", 0.86f);
    icons.rightTrigger = Plate("RT", 0.86f);
    return icons;
}

VOKA_GamepadIcons::GamepadIcons PlayStationPictures()
{
    VOKA_GamepadIcons::GamepadIcons icons;
    AddCommon(icons);
    icons.buttonSouth = Round("X");
    icons.buttonEast = Round([](Vec2 p) { return Ring(p, {}, 0.44f, stroke); });
    icons.buttonWest = Round([](Vec2 p) { return std::fabs(Rounded(p, {}, {0.4f, 0.4f})) - stroke / 2; });
    icons.buttonNorth = Round([](Vec2 p) {
        return std::fabs(Triangle(p, {-0.48f, -0.3f}, {0.48f, -0.3f}, {0, 0.52f})) - stroke / 2;
    });
    icons.leftShoulder = Plate("L1", 0.3f);
    icons.rightShoulder = Plate("R1", 0.3f);
    icons.leftTrigger = Plate("L2", 0.86f);
    icons.rightTrigger = Plate("R2", 0.86f);
    return icons;
}
