#include "content/screens/garage/MeshPicture.h"
#include "engine/math/Numbers.h"
#include "engine/math/Rotation.h"
#include "engine/render/Mesh.h"
#include "engine/render/Texture.h"

static Colour Shaded(Colour colour, Vec3 normal) // lit from the upper left
{
    static const Vec3 light = Normalized(Vec3{-0.45f, 0.7f, -0.55f}), halfway = Normalized(light + Vec3{0, 0, -1});
    const float shine = 0.3f * std::pow(std::max(Dot(normal, halfway), 0.f), 24.f);
    const float lit = 0.5f + 0.65f * std::max(Dot(normal, light), 0.f);
    return {colour.r * lit + shine, colour.g * lit + shine, colour.b * lit + shine, 1};
}

MeshPicture::MeshPicture(Vec3 centre, Quat view, float height)
    : centre(centre), toView(Conjugate(view)), samplesPerMetre(rows * fine / height),
      colours(columns * rows * fine * fine, Colour{0, 0, 0, 0}), depths(colours.size(), infinity)
{
}

MeshPicture& MeshPicture::Add(const Mesh& mesh, Colour tint)
{
    std::vector<Corner> corners;
    for (size_t i = 0; i < mesh.Vertices().size(); ++i) {
        const Vec3 at = toView * (mesh.Vertices()[i] - centre) * samplesPerMetre;
        const Colour own = i < mesh.Colours().size() ? mesh.Colours()[i] : Colour{};
        corners.push_back(
            {at + Vec3{columns * fine / 2, rows * fine / 2, 0}, Shaded(own * tint, toView * mesh.Normals()[i])});
    }
    for (int part = 0; part < mesh.PartCount(); ++part) {
        const std::span<const uint32_t> indices = mesh.Indices(part);
        for (size_t i = 0; i + 2 < indices.size(); i += 3)
            Fill(corners[indices[i]], corners[indices[i + 1]], corners[indices[i + 2]]);
    }
    return *this;
}

void MeshPicture::Fill(const Corner& a, const Corner& b, const Corner& c)
{
    const auto area = [](Vec3 p, Vec3 q, Vec3 r) { return (q.x - p.x) * (r.y - p.y) - (q.y - p.y) * (r.x - p.x); };
    const float whole = area(a.at, b.at, c.at);
    if (whole == 0) return;
    const auto [left, right] = std::minmax({a.at.x, b.at.x, c.at.x});
    const auto [bottom, top] = std::minmax({a.at.y, b.at.y, c.at.y});
    for (int y = std::max(int(bottom), 0); y <= std::min(int(top), rows * fine - 1); ++y)
        for (int x = std::max(int(left), 0); x <= std::min(int(right), columns * fine - 1); ++x) {
            const Vec3 p{float(x) + 0.5f, float(y) + 0.5f, 0};
            const float u = area(p, b.at, c.at) / whole, v = area(a.at, p, c.at) / whole, w = 1 - u - v;
            const float depth = a.at.z * u + b.at.z * v + c.at.z * w;
            const size_t sample = size_t(y * columns * fine + x);
            if (u < 0 || v < 0 || w < 0 || depth >= depths[sample]) continue;
            depths[sample] = depth;
            colours[sample] = a.colour * u + b.colour * v + c.colour * w;
        }
}

Ref<Sprite> MeshPicture::Finish() const
{
    std::vector<uint8_t> pixels;
    for (int y = 0; y < rows; ++y)
        for (int x = 0; x < columns; ++x) {
            Colour sum{0, 0, 0, 0};
            for (int i = 0; i < fine * fine; ++i)
                sum = sum + colours[size_t((y * fine + i / fine) * columns * fine + x * fine + i % fine)];
            const float share = sum.a > 0 ? 1 / sum.a : 0, edge = Clamp01(float(std::min(x, columns - 1 - x)) / 20);
            for (float part : {sum.r * share, sum.g * share, sum.b * share, sum.a / (fine * fine) * edge})
                pixels.push_back(uint8_t(Clamp01(part) * 255));
        }
    const Ref<Texture> texture = Texture::Create(columns, rows, pixels);
    texture->mipLevels = true;
    return Sprite::Create(texture);
}
