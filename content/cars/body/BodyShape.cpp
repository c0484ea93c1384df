#include "content/cars/body/BodyShape.h"
#include "content/cars/CarData.h"

BodyShape::BodyShape(const CarData& car)
    : data(car.body), plan(data.plan), section(data.section), deck(data.deck), roof(data.roof), sill(data.sill),
      noseProfile(data.nose.profile),
      tailProfile(data.tail.profile), wheels{{car.front.z, car.tyre.radius}, {car.rear.z, car.tyre.radius}},
      archRadius(car.tyre.radius + data.archGap)
{
}

namespace {
constexpr float aside = 1 / (0.8f * 0.8f); // bows and crowns are given 0.8 m from the middle
}

float BodyShape::At(Vec3 p) const { return RoundedMax(Top(p), Around(p), EdgeRadius(p)); }

float BodyShape::Cabin(Vec3 p) const
{
    return RoundedMax(RoundedMax(Windscreen(p), Roof(p), data.cabinRound), RearWindow(p), data.cabinRound);
}

float BodyShape::Top(Vec3 p) const { return -RoundedMax(-Deck(p), -Cabin(p), 0.02f); }

float BodyShape::Around(Vec3 p) const
{
    return RoundedMax(RoundedMax(Side(p), Nose(p), data.nose.corner), Tail(p), data.tail.corner);
}

float BodyShape::EdgeRadius(Vec3 p) const
{
    const float ahead = SmoothStep(data.deckEdge, data.roofEdge, (p.y - data.belt) * 5);
    return SmoothStep(data.tailEdge, ahead, (p.z - data.tail.z - 0.2f) * 3);
}

BodyShape::Ridge BodyShape::RidgeAt(Vec3 p) const { return {Around(p) - Top(p), EdgeRadius(p)}; }

float BodyShape::Cowl(Vec3 p) const { return Deck(p) - Cabin(p); }

float BodyShape::Side(Vec3 p) const
{
    const float lift = p.y + data.wedge * p.z; // the section's height
    float width = plan.At(p.z) - section.At(lift);
    width += data.creaseDepth * std::exp(-std::fabs(Crease(p)) * 14);
    const float arch = Arch(p);
    if (arch < 0.16f) width += data.flare * SmoothStep(1, 0, arch / 0.16f);
    return std::fabs(p.x) - width;
}

float BodyShape::Crease(Vec3 p) const { return p.y + data.wedge * 2 * p.z - data.crease; }

float BodyShape::Deck(Vec3 p) const { return p.y - deck.At(p.z) + data.deckCrown * aside * p.x * p.x; }

float BodyShape::Roof(Vec3 p) const { return p.y - roof.At(p.z) + data.roofCrown * aside * p.x * p.x; }

float BodyShape::Windscreen(Vec3 p) const { return Screen(data.windscreen, p, 1).off; }
float BodyShape::RearWindow(Vec3 p) const { return Screen(data.rearWindow, p, -1).off; }
float BodyShape::OverWindscreen(Vec3 p) const { return Screen(data.windscreen, p, 1).up; }
float BodyShape::OverRearWindow(Vec3 p) const { return Screen(data.rearWindow, p, -1).up; }

BodyShape::OnScreen BodyShape::Screen(const BodyData::Screen& screen, Vec3 p, float outwards)
{
    const float height = screen.topY - screen.baseY, depth = (screen.baseZ - screen.topZ) * outwards;
    const float length = std::sqrt(height * height + depth * depth);
    const float z = (p.z - screen.baseZ) * outwards + screen.bow * aside * p.x * p.x, y = p.y - screen.baseY;
    const float up = (y * height - z * depth) / (length * length); // 0 at the base, 1 at the top
    return {(z * height + y * depth) / length - 4 * screen.bulge * up * (1 - up), (up - 1) * length};
}

float BodyShape::Nose(Vec3 p) const
{
    return p.z - data.nose.z + noseProfile.At(p.y) + data.nose.bow * aside * p.x * p.x;
}

float BodyShape::Tail(Vec3 p) const
{
    return data.tail.z - p.z + tailProfile.At(p.y) + data.tail.bow * aside * p.x * p.x;
}

float BodyShape::Arch(Vec3 p) const
{
    const auto distance = [&](Vec2 wheel) { return Length(Vec2{p.z, p.y} - wheel) - archRadius; };
    return std::min(distance(wheels[0]), distance(wheels[1]));
}

Vec3 BodyShape::Normal(Vec3 p) const
{
    constexpr float step = 0.0015f;
    constexpr Vec3 corners[] = {{1, -1, -1}, {-1, -1, 1}, {-1, 1, -1}, {1, 1, 1}};
    Vec3 sum;
    for (Vec3 corner : corners) sum += corner * At(p + corner * step);
    if (p.x == 0) sum.x = 0;
    return sum / std::max(Length(sum), 1e-9f);
}

Vec3 BodyShape::OnSurface(Vec3 p) const
{
    for (int i = 0; i < 3; ++i) {
        const float out = At(p);
        if (std::fabs(out) < 1e-5f) break;
        p -= Normal(p) * out;
    }
    return p;
}

float BodyShape::Along(Vec3 from, Vec3 way, float farthest) const
{
    float near = 0, far = farthest, atNear = At(from), atFar = At(from + way * far);
    if (atNear >= 0) return 0;
    for (int i = 0; i < 40 && far - near > 1e-5f; ++i) { // false position, halving the end that stays
        const float t = near + (far - near) * Clamp(atNear / (atNear - atFar), 0.02f, 0.98f),
                    value = At(from + way * t);
        if (std::fabs(value) < 1e-6f) return t;
        if (value < 0) near = t, atNear = value, atFar *= 0.5f;
        else far = t, atFar = value, atNear *= 0.5f;
    }
    return (near + far) / 2;
}
