#include "content/places/town/Greenery.h"
#include "engine/math/Noise.h"
#include "engine/math/Rotation.h"
#include "engine/render/Mesh.h"

namespace {
// Leaves are lumps, light above and dark below; a few of them are enough, turned and scaled for each tree.
Ref<Mesh> MakeLump(int sides, float roughness, int seed)
{
    MeshBuilder builder;
    builder.smoothSides = sides;
    const Ref<Mesh> lump = builder.Sphere(1).Build("Leaves");
    std::vector<Vec3> points(lump->Vertices().begin(), lump->Vertices().end());
    std::vector<Colour> colours;
    for (Vec3& p : points) {
        const float bump = Noise(p.x * 1.7f + p.y + float(seed) * 3.1f, p.z * 1.7f - p.y * 0.8f + 0.3f) - 0.5f;
        p = p * (1 + bump * roughness);
        const float light = Clamp(0.62f + p.y * 0.32f + bump * 0.5f, 0.3f, 1.05f);
        colours.push_back({light, light, light * 0.95f, 1});
    }
    lump->SetVertices(points);
    lump->SetColours(colours);
    lump->UpdateNormals();
    return lump;
}

const Mesh& Lump(Dice& dice)
{
    static Ref<Mesh> lumps[3];
    for (int i = 0; i < 3; ++i)
        if (!lumps[i]) lumps[i] = MakeLump(8, 0.9f, i);
    return *lumps[dice.Range(0, 3)].Pointer();
}

void Leaves(MeshBuilder& mesh, Vec3 middle, Vec3 size, Dice& dice)
{
    mesh.At(middle, Euler(0, dice.Range(0.f, 360.f), 0), size).Add(Lump(dice)).At({});
}

void Trunk(MeshBuilder& mesh, Vec3 foot, float radius, float height)
{
    const int sides = mesh.smoothSides;
    mesh.smoothSides = 5;
    mesh.colour = {0.44f, 0.36f, 0.29f, 1};
    const Vec2 outline[] = {{radius, -0.1f}, {radius * 0.6f, height}};
    mesh.At(foot).Lathe(outline, 80).At({});
    mesh.smoothSides = sides;
}

Colour Green(Dice& dice)
{
    const float warm = dice.Range(0.f, 1.f), bright = dice.Range(0.9f, 1.1f);
    return {(0.42f + warm * 0.14f) * bright, (0.56f + warm * 0.03f) * bright, (0.26f + warm * 0.02f) * bright, 1};
}
} // namespace

void AddTree(MeshBuilder& mesh, TreeKind kind, Vec3 foot, float height, Dice& dice)
{
    const Colour green = Green(dice);
    if (kind == TreeKind::Fir) {
        Trunk(mesh, foot, 0.2f, height * 0.3f);
        const int sides = mesh.smoothSides;
        mesh.smoothSides = 7;
        for (int i = 0; i < 3; ++i) {
            const float low = height * (0.14f + 0.24f * float(i)), wide = height * (0.24f - 0.06f * float(i));
            mesh.colour = green * Colour{0.6f + 0.12f * float(i), 0.72f + 0.1f * float(i), 0.8f, 1};
            const Vec2 outline[] = {{wide * 0.3f, low + 0.1f}, {wide, low}, {0, low + height * 0.42f}};
            mesh.At(foot, Euler(0, dice.Range(0.f, 60.f), 0)).Lathe(outline, 70).At({});
        }
        mesh.smoothSides = sides;
        return;
    }
    const bool tall = kind == TreeKind::Tall;
    const float crown = height * (tall ? 0.42f : 0.34f), wide = tall ? crown * 0.42f : crown;
    Trunk(mesh, foot, height * 0.028f, height - crown);
    mesh.colour = green;
    Leaves(mesh, foot + Vec3{0, height - crown, 0}, {wide, crown, wide}, dice);
    if (tall) return;
    const float turn = dice.Range(0.f, 6.28f);
    const Vec3 aside{std::cos(turn) * wide * 0.6f, -crown * 0.25f, std::sin(turn) * wide * 0.6f};
    Leaves(mesh, foot + Vec3{0, height - crown, 0} + aside, Vec3{wide, crown, wide} * 0.68f, dice);
}

void AddBush(MeshBuilder& mesh, Vec3 foot, float size, Dice& dice)
{
    mesh.colour = Green(dice) * Colour{0.9f, 0.9f, 0.9f, 1};
    Leaves(mesh, foot + Vec3{0, size * 0.35f, 0}, {size, size * 0.7f, size}, dice);
}

void AddHedge(MeshBuilder& mesh, Vec3 from, Vec3 to, float height)
{
    mesh.colour = {0.36f, 0.48f, 0.24f, 1};
    mesh.At((from + to) * 0.5f, LookAlong(to - from)).Box({0.7f, height, Distance(from, to)}, {0, height / 2, 0}).At({});
}
