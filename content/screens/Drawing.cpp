#include "content/screens/Drawing.h"
#include "engine/render/Texture.h"

float shape::Line(Vec2 p, Vec2 a, Vec2 b, float width)
{
    const Vec2 way = b - a, from = p - a;
    const float along = Clamp01(Dot(from, way) / std::max(Dot(way, way), 1e-9f));
    return Length(from - way * along) - width / 2;
}

float shape::Rounded(Vec2 p, Vec2 centre, Vec2 half, float corner)
{
    const Vec2 d{std::fabs(p.x - centre.x) - half.x + corner, std::fabs(p.y - centre.y) - half.y + corner};
    return Length(Vec2{std::max(d.x, 0.f), std::max(d.y, 0.f)}) + std::min(std::max(d.x, d.y), 0.f) - corner;
}

float shape::Triangle(Vec2 p, Vec2 a, Vec2 b, Vec2 c)
{
    const auto cross = [](Vec2 u, Vec2 v) { return u.x * v.y - u.y * v.x; };
    const float turn = cross(b - a, c - a) > 0 ? 1 : -1;
    float outside = -infinity;
    for (const auto& [from, to] : {std::pair{a, b}, {b, c}, {c, a}})
        outside = std::max(outside, -turn * cross(to - from, p - from) / Length(to - from));
    return outside;
}

// Strokes in a box of ten by ten: pairs of digits are places, A is ten, a bar lifts the pen.
static const char* Strokes(char letter)
{
    switch (letter) {
    case 'A': return "005AA0|2484";
    case 'B': return "000A6A887505|75936000";
    case 'L': return "0A0080";
    case 'P': return "000A6A98750505";
    case 'R': return "000A6A98750505|4580";
    case 'T': return "0AAA|5A50";
    case 'X': return "0AA0|AA00";
    case 'Y': return "0A55AA|5550";
    case '1': return "285A50";
    case '2': return "082A7A9700A0";
    case '3': return "0AAA5694927000";
    default: return "";
    }
}

static int Digit(char c) { return c == 'A' ? 10 : c - '0'; }

float shape::Text(Vec2 p, std::string_view letters, Vec2 centre, float height, float width)
{
    const float letter = height * 0.66f, advance = letter + width * 1.9f;
    float nearest = infinity, x = centre.x - (advance * float(letters.size()) - width * 1.9f) / 2;
    for (const char c : letters) {
        const auto place = [&](const char* at) {
            return Vec2{x + letter * float(Digit(at[0])) / 10, centre.y + height * (float(Digit(at[1])) / 10 - 0.5f)};
        };
        for (const char* at = Strokes(c); at[0] && at[1];) {
            if (at[2] == '|') at += 3;
            else if (!at[2] || !at[3]) break;
            else nearest = std::min(nearest, Line(p, place(at), place(at + 2), width)), at += 2;
        }
        x += advance;
    }
    return nearest;
}

Ref<Sprite> Drawing::Finish() const
{
    std::vector<uint8_t> pixels(coverage.size());
    for (size_t i = 0; i < pixels.size(); i++) pixels[i] = uint8_t(Clamp01(coverage[i]) * 255 + 0.5f);
    const Ref<Texture> texture = Texture::Create(1, 1);
    texture->mipLevels = true; // shown at all sizes
    texture->SetPixels(size, size, pixels, Texture::Format::Coverage8);
    return Sprite::Create(texture);
}
