#include "content/screens/Icons.h"
#include "content/screens/Drawing.h"
#include "engine/core/Frame.h"

using namespace shape;

namespace {
float Arrow(Vec2 p) // to the right
{
    return std::min(Triangle(p, {0, 0.8f}, {0, -0.8f}, {0.85f, 0}), Rounded(p, {-0.4f, 0}, {0.45f, 0.36f}, 0.06f));
}

Drawing Headlight()
{
    Drawing icon;
    icon.Add([](Vec2 p) { return std::max(Circle(p, {0.08f, 0}, 0.74f), 0.12f - p.x); });
    icon.Cut([](Vec2 p) { return std::max(Circle(p, {0.08f, 0}, 0.56f), 0.28f - p.x); });
    for (const float y : {-0.52f, -0.17f, 0.17f, 0.52f})
        icon.Add([=](Vec2 p) { return Line(p, {-0.08f, y}, {-0.82f, y - 0.14f}, 0.15f); });
    return icon;
}

Drawing Fuel()
{
    Drawing icon;
    icon.Add([](Vec2 p) { return Rounded(p, {-0.22f, 0.05f}, {0.46f, 0.8f}, 0.1f); });
    icon.Cut([](Vec2 p) { return Rounded(p, {-0.22f, 0.42f}, {0.29f, 0.24f}, 0.05f); });
    icon.Add([](Vec2 p) { return Rounded(p, {-0.22f, -0.83f}, {0.62f, 0.09f}, 0.05f); });
    constexpr Vec2 hose[] = {{0.2f, -0.1f},  {0.44f, -0.1f}, {0.46f, -0.58f},
                             {0.7f, -0.58f}, {0.72f, 0.3f},  {0.5f, 0.66f}};
    for (int i = 0; i < 5; i++) icon.Add([=](Vec2 p) { return Line(p, hose[i], hose[i + 1], 0.13f); });
    return icon;
}

Drawing Damage() // a spanner
{
    Drawing icon;
    icon.Add([](Vec2 p) { return Line(p, {-0.62f, -0.62f}, {0.34f, 0.34f}, 0.34f); });
    icon.Add([](Vec2 p) { return Circle(p, {0.42f, 0.42f}, 0.46f); });
    icon.Cut([](Vec2 p) { return Line(p, {0.5f, 0.5f}, {1, 1}, 0.36f); });
    icon.Cut([](Vec2 p) { return Circle(p, {-0.62f, -0.62f}, 0.08f); });
    return icon;
}

Drawing Flame()
{
    Drawing icon;
    icon.Add([](Vec2 p) { return Circle(p, {0, -0.32f}, 0.58f); });
    icon.Add([](Vec2 p) { return Triangle(p, {-0.5f, -0.05f}, {0.5f, -0.05f}, {0.1f, 0.95f}); });
    icon.Add([](Vec2 p) { return Triangle(p, {-0.56f, -0.2f}, {-0.1f, 0.1f}, {-0.42f, 0.5f}); });
    icon.Cut([](Vec2 p) { return Circle(p, {0, -0.5f}, 0.25f); });
    icon.Cut([](Vec2 p) { return Triangle(p, {-0.22f, -0.4f}, {0.22f, -0.4f}, {0.04f, 0.12f}); });
    return icon;
}

Drawing Heat()
{
    Drawing icon;
    icon.Add([](Vec2 p) { return Line(p, {-0.1f, -0.4f}, {-0.1f, 0.66f}, 0.44f); });
    icon.Add([](Vec2 p) { return Circle(p, {-0.1f, -0.52f}, 0.4f); });
    icon.Cut([](Vec2 p) { return Line(p, {-0.1f, 0.1f}, {-0.1f, 0.64f}, 0.18f); });
    for (const float y : {0.15f, 0.4f, 0.65f}) icon.Add([=](Vec2 p) { return Line(p, {0.3f, y}, {0.56f, y}, 0.11f); });
    return icon;
}

Drawing Bolt()
{
    Drawing icon;
    icon.Add([](Vec2 p) { return Triangle(p, {0.3f, 0.95f}, {-0.62f, -0.16f}, {0.1f, -0.02f}); });
    icon.Add([](Vec2 p) { return Triangle(p, {-0.3f, -0.95f}, {0.62f, 0.16f}, {-0.1f, 0.02f}); });
    return icon;
}

Drawing PhotoCamera()
{
    Drawing icon;
    icon.Add([](Vec2 p) { return Rounded(p, {0, -0.08f}, {0.86f, 0.56f}, 0.16f); });
    icon.Add([](Vec2 p) { return Rounded(p, {0, 0.5f}, {0.32f, 0.2f}, 0.08f); });
    icon.Cut([](Vec2 p) { return Circle(p, {0, -0.06f}, 0.4f); });
    icon.Add([](Vec2 p) { return Circle(p, {0, -0.06f}, 0.25f); });
    return icon;
}

Drawing Pedal(Vec2 half)
{
    Drawing icon;
    icon.Add([=](Vec2 p) { return Rounded(p, {}, half, 0.18f); });
    for (const float place : {-0.57f, -0.19f, 0.19f, 0.57f}) {
        const float x = half.x * 0.62f, y = half.y * place;
        icon.Cut([=](Vec2 p) { return Line(p, {-x, y}, {x, y}, 0.1f); });
    }
    return icon;
}

Drawing Handbrake()
{
    Drawing icon;
    icon.Add([](Vec2 p) { return Ring(p, {}, 0.56f, 0.14f); });
    icon.Add([](Vec2 p) { return std::max(Ring(p, {}, 0.84f, 0.13f), 0.4f - std::fabs(p.x)); });
    icon.Add([](Vec2 p) { return Line(p, {0, 0.28f}, {0, -0.04f}, 0.15f); });
    icon.Add([](Vec2 p) { return Circle(p, {0, -0.29f}, 0.09f); });
    return icon;
}

Drawing SteeringWheel()
{
    Drawing icon(320);
    icon.Add([](Vec2 p) { return Ring(p, {}, 0.84f, 0.22f); });
    icon.Add([](Vec2 p) { return Rounded(p, {}, {0.78f, 0.13f}); });
    icon.Add([](Vec2 p) { return Rounded(p, {0, -0.4f}, {0.13f, 0.4f}); });
    icon.Add([](Vec2 p) { return Circle(p, {}, 0.28f); });
    icon.Cut([](Vec2 p) { return Ring(p, {}, 0.17f, 0.025f); });
    icon.Cut([](Vec2 p) { return std::max(Ring(p, {}, 0.84f, 0.3f), std::max(std::fabs(p.x) - 0.05f, -p.y)); });
    return icon;
}

Drawing FlatTyre()
{
    Drawing icon;
    icon.Add([](Vec2 p) { return std::max(Ring(p, {0, 0.1f}, 0.6f, 0.2f), -0.42f - p.y); });
    icon.Add([](Vec2 p) { return Line(p, {-0.75f, -0.6f}, {0.75f, -0.6f}, 0.2f); });
    icon.Add([](Vec2 p) { return Line(p, {0, 0.42f}, {0, 0.02f}, 0.16f); });
    icon.Add([](Vec2 p) { return Circle(p, {0, -0.22f}, 0.1f); });
    return icon;
}

Drawing CarFromAbove() // nose up; half as wide as high
{
    Drawing icon(256);
    const auto body = [](Vec2 p) {
        const float nose = p.y > 0 ? p.y * p.y * 0.07f : p.y * p.y * 0.04f; // narrower towards both ends
        return Rounded({std::fabs(p.x) + nose, p.y}, {}, {0.41f, 0.94f}, 0.22f);
    };
    for (const float x : {-0.4f, 0.4f})
        for (const float y : {-0.56f, 0.58f})
            icon.Add([=](Vec2 p) { return Rounded(p, {x, y}, {0.075f, 0.16f}, 0.05f); }, 0.8f);
    icon.Cut(body);
    icon.Add(body, 0.25f);
    icon.Add([=](Vec2 p) { return std::fabs(body(p)) - 0.014f; });
    icon.Add([](Vec2 p) { return Rounded(p, {0, -0.14f}, {0.27f, 0.27f}, 0.1f); }, 0.5f); // roof
    const auto glass = [&](float y, float front, float back, float half) {
        icon.Add(
            [=](Vec2 p) {
                const float wide = Lerp(back, front, (p.y - y + half) / (2 * half));
                return std::max(std::fabs(p.y - y - 0.05f * Sign(y) * (1 - p.x * p.x * 8)) - half,
                                std::fabs(p.x) - wide);
            },
            0.85f);
    };
    glass(0.24f, 0.34f, 0.27f, 0.08f);
    glass(-0.52f, 0.25f, 0.31f, 0.06f);
    for (const float side : {-1.f, 1.f}) {
        icon.Add([=](Vec2 p) { return Line(p, {side * 0.4f, 0.24f}, {side * 0.48f, 0.2f}, 0.06f); }); // mirror
        icon.Add([=](Vec2 p) { return Line(p, {side * 0.24f, 0.84f}, {side * 0.15f, 0.87f}, 0.05f); });
        icon.Add([=](Vec2 p) { return Line(p, {side * 0.27f, -0.86f}, {side * 0.14f, -0.88f}, 0.05f); });
        icon.Add([=](Vec2 p) { return Line(p, {side * 0.22f, 0.4f}, {side * 0.15f, 0.76f}, 0.014f); }, 0.6f); // bonnet
    }
    return icon;
}

Drawing Hazard()
{
    Drawing icon;
    for (const float size : {1.f, 0.42f}) {
        const Vec2 top{0, 1.02f * size - 0.2f}, left{-0.9f * size, -0.52f * size - 0.2f}, right{-left.x, left.y};
        icon.Add([=](Vec2 p) {
            return std::min({Line(p, top, left, 0.15f), Line(p, left, right, 0.15f), Line(p, right, top, 0.15f)});
        });
    }
    return icon;
}

Drawing Power()
{
    Drawing icon;
    icon.Add([](Vec2 p) { return Ring(p, {0, -0.08f}, 0.72f, 0.19f); });
    icon.Cut([](Vec2 p) { return Rounded(p, {0, 0.6f}, {0.34f, 0.4f}); });
    icon.Add([](Vec2 p) { return Line(p, {0, 0.05f}, {0, 0.84f}, 0.19f); });
    return icon;
}

Drawing Trailer()
{
    Drawing icon;
    icon.Add([](Vec2 p) { return Rounded(p, {0.26f, 0.14f}, {0.68f, 0.46f}, 0.08f); });
    icon.Add([](Vec2 p) { return Line(p, {-0.88f, -0.25f}, {-0.3f, -0.25f}, 0.14f); });
    icon.Cut([](Vec2 p) { return Circle(p, {0.3f, -0.4f}, 0.36f); });
    icon.Add([](Vec2 p) { return Circle(p, {0.3f, -0.4f}, 0.25f); });
    return icon;
}

Drawing Reset() // an arrow that goes round
{
    Drawing icon;
    icon.Add([](Vec2 p) { return Ring(p, {}, 0.7f, 0.19f); });
    icon.Cut([](Vec2 p) { return Rounded(p, {-0.7f, 0.12f}, {0.3f, 0.26f}); });
    icon.Add([](Vec2 p) { return Triangle(p, {-0.88f, 0.86f}, {-0.88f, 0.14f}, {-0.16f, 0.14f}); });
    return icon;
}

Drawing Chat()
{
    Drawing icon;
    icon.Add([](Vec2 p) { return Rounded(p, {0, 0.16f}, {0.88f, 0.6f}, 0.26f); });
    icon.Add([](Vec2 p) { return Triangle(p, {-0.55f, -0.3f}, {0.05f, -0.3f}, {-0.55f, -0.9f}); });
    for (const float x : {-0.42f, 0.f, 0.42f}) icon.Cut([=](Vec2 p) { return Circle(p, {x, 0.16f}, 0.13f); });
    return icon;
}

Drawing Draw(Icon icon)
{
    Drawing d;
    switch (icon) {
    case Icon::Headlight: return Headlight();
    case Icon::ArrowLeft: return d.Add([](Vec2 p) { return Arrow({-p.x, p.y}); });
    case Icon::ArrowRight: return d.Add(Arrow);
    case Icon::Fuel: return Fuel();
    case Icon::Nitrous: return Bolt();
    case Icon::Damage: return Damage();
    case Icon::Flame: return Flame();
    case Icon::Heat: return Heat();
    case Icon::Menu:
        for (const float y : {-0.46f, 0.f, 0.46f})
            d.Add([=](Vec2 p) { return Line(p, {-0.62f, y}, {0.62f, y}, 0.18f); });
        return d;
    case Icon::Camera: return PhotoCamera();
    case Icon::Record: return d.Add([](Vec2 p) { return Circle(p, {}, 0.7f); });
    case Icon::Play: return d.Add([](Vec2 p) { return Triangle(p, {-0.5f, 0.75f}, {-0.5f, -0.75f}, {0.8f, 0}); });
    case Icon::Pause:
        for (const float x : {-0.36f, 0.36f}) d.Add([=](Vec2 p) { return Rounded(p, {x, 0}, {0.19f, 0.7f}, 0.05f); });
        return d;
    case Icon::Rewind:
        for (const float x : {-0.85f, 0.f})
            d.Add([=](Vec2 p) { return Triangle(p, {x + 0.8f, 0.6f}, {x + 0.8f, -0.6f}, {x, 0}); });
        return d;
    case Icon::Up:
    case Icon::Down: {
        const float way = icon == Icon::Up ? 1 : -1;
        return d.Add([=](Vec2 p) {
            return std::min(Line(p, {-0.6f, -0.3f * way}, {0, 0.34f * way}, 0.24f),
                            Line(p, {0.6f, -0.3f * way}, {0, 0.34f * way}, 0.24f));
        });
    }
    case Icon::Gas: return Pedal({0.42f, 0.84f});
    case Icon::Brake: return Pedal({0.78f, 0.52f});
    case Icon::Handbrake: return Handbrake();
    case Icon::SteeringWheel: return SteeringWheel();
    case Icon::FlatTyre: return FlatTyre();
    case Icon::CarFromAbove: return CarFromAbove();
    case Icon::Glow: // fades from the middle outwards
        for (float r = 0.97f; r > 0; r -= 0.06f)
            d.Add([=](Vec2 p) { return Circle(p, {}, r); }, SmoothStep(0, 1, 1 - r));
        return d;
    case Icon::Needle:
        return Drawing(256).Add([](Vec2 p) { return Triangle(p, {-0.12f, -1}, {0.12f, -1}, {0, 1.1f}); });
    case Icon::More:
        for (const float x : {-0.62f, 0.f, 0.62f}) d.Add([=](Vec2 p) { return Circle(p, {x, 0}, 0.19f); });
        return d;
    case Icon::Hazard: return Hazard();
    case Icon::Power: return Power();
    case Icon::Trailer: return Trailer();
    case Icon::Reset: return Reset();
    case Icon::Chat: return Chat();
    case Icon::Count: break;
    }
    return d;
}

Ref<Sprite> pictures[int(Icon::Count)];
const AtStartFunction forgetIcons{[] { std::fill(std::begin(pictures), std::end(pictures), nullptr); }};
} // namespace

Ref<Sprite> IconPicture(Icon icon)
{
    Ref<Sprite>& picture = pictures[int(icon)];
    return picture ? picture : picture = Draw(icon).Finish();
}
