#include "content/effects/EffectPictures.h"
#include "engine/core/Log.h"
#include "engine/math/Noise.h"
#include "engine/math/Numbers.h"
#include "engine/render/PaintedTexture.h"
#include <cmath>
#include <map>
#include <string>

namespace {

struct Pixel { // of a picture whose middle is 0, 0 and whose edges are at 1
    float x, y;
    float Radius() const { return std::hypot(x, y); }
};
struct Tone {
    float light, alpha;
};

float Rise(float from, float to, float x) // 0 at `from`, 1 at `to`, which may lie below it
{
    const float s = InverseLerp(from, to, x);
    return s * s * (3 - 2 * s);
}

float Cloudy(float x, float y) // three octaves, about 0 to 1
{
    return Noise(x, y) * 0.55f + Noise(x * 2.1f + 7, y * 2.1f) * 0.29f + Noise(x * 4.3f, y * 4.3f + 3) * 0.16f;
}

// A soft cloud with lobes; its rim fades out well before the picture's edge, or one would see squares.
Tone Puff(Pixel p)
{
    const float lobes = Cloudy(p.x * 2.2f + 11, p.y * 2.2f + 5);
    const float body = Rise(1, 0.12f, p.Radius() * (1.28f - 0.56f * lobes));
    const float inside = 0.62f + 0.38f * Rise(0.3f, 0.68f, Cloudy(p.x * 3 + 3, p.y * 3 + 9));
    return {0.84f + 0.16f * lobes, body * inside * Rise(1, 0.8f, p.Radius())};
}

Tone Flame(Pixel p)
{
    const float ragged = p.Radius() * (1.2f - 0.5f * Cloudy(p.x * 3, p.y * 3));
    return {1, Rise(0.95f, 0.05f, ragged)};
}

Tone Shard(Pixel p) // an uneven triangle with a bright edge
{
    const float edge = std::min({0.62f - p.x * 0.9f - p.y * 0.4f, 0.5f + p.x - p.y * 0.3f, 0.6f + p.y});
    return {0.7f + 0.3f * Rise(0.25f, 0.05f, edge), Rise(0, 0.08f, edge)};
}

Tone Clod(Pixel p)
{
    const float shape = p.Radius() * (1.35f - 0.7f * Noise(p.x * 2.7f + 4, p.y * 2.7f));
    return {0.7f + 0.3f * Noise(p.x * 6, p.y * 6 + 2), Rise(0.8f, 0.6f, shape)};
}

// Ribs along the way, worn at the edges. The picture repeats along it.
Tone TyreMark(Pixel p)
{
    const float edge = Rise(1, 0.74f, std::fabs(p.x));
    const float ribs = 0.80f + 0.20f * Rise(-0.3f, 0.4f, std::cos(p.x * 4.5f * pi));
    const float turn = p.y * pi; // around a circle, so that both ends meet
    const float worn =
        (Cloudy(p.x * 5 + 20, 3 + std::cos(turn) * 1.5f) + Cloudy(p.x * 5, std::sin(turn) * 1.5f)) * 0.5f;
    return {1, edge * ribs * (0.72f + 0.5f * worn)};
}

// Spokes that run into rings, between hub and rim.
Tone BlurredWheel(Pixel p)
{
    const float r = p.Radius();
    const float rings = 0.74f + 0.16f * Rise(0.35f, 0.15f, r) + 0.22f * Rise(0.82f, 0.95f, r);
    const float streak = 0.03f * std::cos(r * 34);
    return {rings + streak, Rise(1, 0.965f, r)};
}

struct Plan {
    const char* name;
    Tone (*tone)(Pixel);
    int size;
    bool repeats;
};
constexpr Plan plans[] = {{"Puff", Puff, 128, false},        {"Flame", Flame, 64, false},
                          {"Shard", Shard, 32, false},       {"Clod", Clod, 32, false},
                          {"Tyre mark", TyreMark, 64, true}, {"Blurred wheel", BlurredWheel, 128, false}};

Ref<Texture> Draw(const Plan& plan)
{
    const auto place = [&](int i) { return (float(i) + 0.5f) / float(plan.size) * 2 - 1; };
    const Ref<Texture> picture = PaintedTexture(plan.size, plan.size, [&](int x, int y) {
        const Tone tone = plan.tone({place(x), place(y)});
        return Colour{tone.light, tone.light, tone.light, tone.alpha};
    });
    picture->name = plan.name;
    picture->wrap = plan.repeats ? Texture::Wrap::Repeat : Texture::Wrap::Clamp;
    return picture;
}

} // namespace

Ref<Texture> EffectPicture(std::string_view name)
{
    static std::map<std::string, Ref<Texture>, std::less<>> drawn;
    if (const auto known = drawn.find(name); known != drawn.end() && known->second) return known->second;
    for (const Plan& plan : plans)
        if (name == plan.name) return drawn[std::string(name)] = Draw(plan);
    if (!name.empty()) LogError("There is no picture \"" + std::string(name) + "\" for effects.");
    return {};
}
