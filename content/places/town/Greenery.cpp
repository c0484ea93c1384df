#include "content/places/town/Greenery.h"
#include "engine/math/Noise.h"
#include "engine/math/Numbers.h"
#include "engine/math/Rotation.h"
#include "engine/render/Mesh.h"

namespace {
// Leaves are lumps: a dark core, and around it a skin of single leaves with gaps (part 1 of the mesh).
// A few of them are enough, turned and scaled for each tree.
std::vector<Vec3> Ball(bool fine) // an icosahedron, 20 faces or 80
{
    constexpr float g = 1.618034f;
    constexpr Vec3 corners[] = {{-1, g, 0},  {1, g, 0},  {-1, -g, 0}, {1, -g, 0}, {0, -1, g},  {0, 1, g},
                                {0, -1, -g}, {0, 1, -g}, {g, 0, -1},  {g, 0, 1},  {-g, 0, -1}, {-g, 0, 1}};
    constexpr int faces[][3] = {{0, 11, 5},  {0, 5, 1},  {0, 1, 7},  {0, 7, 10}, {0, 10, 11}, {1, 5, 9}, {5, 11, 4},
                                {11, 10, 2}, {10, 7, 6}, {7, 1, 8},  {3, 9, 4},  {3, 4, 2},   {3, 2, 6}, {3, 6, 8},
                                {3, 8, 9},   {4, 9, 5},  {2, 4, 11}, {6, 2, 10}, {8, 6, 7},   {9, 8, 1}};
    std::vector<Vec3> triangles;
    for (const auto& f : faces) {
        const Vec3 a = Normalized(corners[f[0]]), b = Normalized(corners[f[1]]), c = Normalized(corners[f[2]]);
        const Vec3 ab = Normalized(a + b), bc = Normalized(b + c), ca = Normalized(c + a);
        if (fine)
            triangles.insert(triangles.end(), {a, ab, ca, ab, b, bc, ca, bc, c, ab, bc, ca});
        else
            triangles.insert(triangles.end(), {a, b, c});
    }
    return triangles;
}

Ref<Mesh> MakeLump(int seed)
{
    const auto bump = [&](Vec3 p) {
        return Noise(p.x * 2.3f + p.y * 1.1f + float(seed) * 3.13f, p.z * 2.3f - p.y * 1.3f + 0.37f) - 0.5f;
    };
    std::vector<Vec3> core = Ball(false), skin = Ball(true);
    for (Vec3& p : core) p = p * (0.86f + bump(p) * 0.6f);
    for (Vec3& p : skin) p = p * (1.04f + bump(p) * 0.75f);
    MeshBuilder builder;
    const Ref<Mesh> lump = builder.Triangles(core, 90).Part(1).Triangles(skin, 90).Build("Leaves");

    std::vector<Colour> colours;
    std::vector<bool> isCore(lump->Vertices().size());
    for (uint32_t i : lump->Indices(0)) isCore[i] = true;
    for (size_t i = 0; i < isCore.size(); ++i) { // hollows lie in the shade
        const Vec3 p = lump->Vertices()[i];
        const float light = Clamp(0.74f + p.y * 0.28f + (Length(p) - 1) * 0.9f, 0.34f, 1.15f) * (isCore[i] ? 0.66f : 1);
        colours.push_back({light, light, light * 0.92f, 1});
    }
    lump->SetColours(colours);
    return lump;
}

const Mesh& Lump(Dice& dice)
{
    static Ref<Mesh> lumps[4];
    for (int i = 0; i < 4; ++i)
        if (!lumps[i]) lumps[i] = MakeLump(i);
    return *lumps[dice.Range(0, 4)].Pointer();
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
    const float crown = height * (tall ? 0.42f : 0.31f), wide = tall ? crown * 0.42f : crown * 1.05f;
    Trunk(mesh, foot, height * 0.026f, height - crown);
    mesh.colour = green;
    Leaves(mesh, foot + Vec3{0, height - crown, 0}, {wide, crown, wide}, dice);
    if (tall) return;
    const float turn = dice.Range(0.f, 6.28f);
    for (int i = 0; i < 2; ++i) {
        const float angle = turn + float(i) * dice.Range(1.8f, 2.6f), part = dice.Range(0.55f, 0.72f);
        const Vec3 aside{std::cos(angle) * wide * 0.62f, -crown * dice.Range(0.2f, 0.5f),
                         std::sin(angle) * wide * 0.62f};
        mesh.colour = green * dice.Range(0.88f, 1.04f);
        Leaves(mesh, foot + Vec3{0, height - crown, 0} + aside, Vec3{wide, crown, wide} * part, dice);
    }
}

void AddBush(MeshBuilder& mesh, Vec3 foot, float size, Dice& dice)
{
    mesh.colour = Green(dice) * Colour{0.9f, 0.9f, 0.9f, 1};
    Leaves(mesh, foot + Vec3{0, size * 0.35f, 0}, {size, size * 0.7f, size}, dice);
}

void AddHedge(MeshBuilder& mesh, Vec3 from, Vec3 to, float height)
{
    mesh.colour = {0.36f, 0.48f, 0.24f, 1};
    mesh.At((from + to) * 0.5f, LookAlong(to - from))
        .Box({0.7f, height, Distance(from, to)}, {0, height / 2, 0})
        .At({});
}
