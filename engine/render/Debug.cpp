#include "engine/render/Debug.h"

#include "engine/core/Clock.h"
#include "engine/render/DebugLines.h"
#include "engine/render/UiMesh.h"

bool Debug::on = false;

namespace {
std::vector<DebugLines::Corner> corners;
} // namespace

const std::vector<DebugLines::Corner>& DebugLines::Current() { return corners; }

void DebugLines::FrameDrawn()
{
    std::erase_if(corners, [](const Corner& c) { return c.until <= Clock::time; });
}

void Debug::Line(Vec3 from, Vec3 to, Colour colour, float seconds)
{
    if (!on || corners.size() > 200000) return;
    const uint32_t packed = UiMesh::Pack(colour);
    corners.push_back({from, packed, Clock::time + seconds});
    corners.push_back({to, packed, Clock::time + seconds});
}

void Debug::Ray(Vec3 from, Vec3 way, Colour colour, float seconds) { Line(from, from + way, colour, seconds); }

void Debug::Box(Vec3 centre, Vec3 size, Quat rotation, Colour colour, float seconds)
{
    const auto corner = [&](int i) {
        const Vec3 side{i & 1 ? .5f : -.5f, i & 2 ? .5f : -.5f, i & 4 ? .5f : -.5f};
        return centre + rotation * Scaled(size, side);
    };
    for (int i = 0; i < 8; ++i)
        for (int bit : {1, 2, 4})
            if (!(i & bit)) Line(corner(i), corner(i | bit), colour, seconds);
}

void Debug::Sphere(Vec3 centre, float radius, Colour colour, float seconds)
{
    constexpr int steps = 24;
    for (int i = 0; i < steps; ++i) {
        const float a = 2 * pi * float(i) / steps, b = 2 * pi * float(i + 1) / steps;
        const Vec2 p{std::cos(a) * radius, std::sin(a) * radius}, q{std::cos(b) * radius, std::sin(b) * radius};
        Line(centre + Vec3{p.x, p.y, 0}, centre + Vec3{q.x, q.y, 0}, colour, seconds);
        Line(centre + Vec3{p.x, 0, p.y}, centre + Vec3{q.x, 0, q.y}, colour, seconds);
        Line(centre + Vec3{0, p.x, p.y}, centre + Vec3{0, q.x, q.y}, colour, seconds);
    }
}
