#include "content/places/town/BlockUses.h"
#include "content/places/town/TownMesh.h"
#include "engine/core/Assets.h"
#include "engine/math/Numbers.h"
#include "engine/math/Rotation.h"

namespace {
// A ramp to jump from: the car drives up along +z of its frame.
void AddRamp(const BlockSite& site, Vec3 foot, float yaw, Vec3 size)
{
    MeshBuilder& mesh = site.mesh;
    const Ref<Node> ramp = NewNode("Ramp", site.node);
    ramp->SetPose(foot, Euler(0, yaw, 0));
    const float w = size.x / 2;
    const Vec3 a{-w, 0, 0}, b{w, 0, 0}, c{-w, 0, size.z}, d{w, 0, size.z}, up{0, size.y, 0};
    AddHull(ramp, {a, b, c, d, c + up, d + up});
    mesh.At(foot, Euler(0, yaw, 0));
    constexpr int boards = 8;
    for (int i = 0; i < boards; ++i) {
        const float s = float(i) / boards, t = float(i + 1) / boards;
        mesh.colour = i == boards - 1 ? Colour{0.90f, 0.32f, 0.16f, 1}
                      : i % 2         ? Colour{0.74f, 0.60f, 0.42f, 1}
                                      : Colour{0.68f, 0.54f, 0.37f, 1};
        mesh.Quad(Lerp(a, c + up, s), Lerp(a, c + up, t), Lerp(b, d + up, t), Lerp(b, d + up, s));
    }
    mesh.colour = {0.46f, 0.44f, 0.42f, 1};
    const Vec3 left[] = {a, c, c + up}, right[] = {b, d + up, d};
    mesh.Triangles(left), mesh.Triangles(right);
    mesh.Quad(d, d + up, c + up, c).At({});
}
} // namespace

void BuildYard(const BlockSite& site)
{
    MeshBuilder& mesh = site.mesh;
    Dice& dice = site.dice;
    AddRamp(site, site.At(0.5f, 0.16f), 0, {5, 1.5f, 9});
    AddRamp(site, site.At(0.5f, 0.84f), 180, {5, 1.5f, 9});
    AddRamp(site, site.At(0.2f, 0.5f), 90, {4, 0.8f, 6});
    mesh.colour = palette::paint;
    for (const float row : {0.3f, 0.7f}) // bays to park in
        for (int i = 0; i < 14; ++i) {
            const Vec3 at = site.At(0.28f + 0.035f * float(i), row) + Vec3{0, 0.012f, 0};
            mesh.Quad(at + Vec3{-0.06f, 0, -2.4f}, at + Vec3{-0.06f, 0, 2.4f}, at + Vec3{0.06f, 0, 2.4f},
                      at + Vec3{0.06f, 0, -2.4f});
        }
    constexpr Colour paints[] = {
        {0.70f, 0.30f, 0.22f, 1}, {0.24f, 0.42f, 0.58f, 1}, {0.36f, 0.50f, 0.36f, 1}, {0.84f, 0.68f, 0.34f, 1}};
    for (int i = 0; i < 9; ++i) { // containers along the edges
        const float along = 0.1f + 0.1f * float(i);
        const Vec3 at = site.At(i % 2 ? 0.93f : 0.07f, along);
        const int high = dice.Range(1, 3);
        for (int h = 0; h < high; ++h) {
            mesh.colour = dice.Pick(paints);
            mesh.At(at + Vec3{0, 2.6f * float(h), 0}).Box({2.45f, 2.58f, 6.1f}, {0, 1.3f, 0}).At({});
        }
        site.AddBox(at + Vec3{0, 1.3f * float(high), 0}, {2.45f, 2.6f * float(high), 6.1f});
    }
    // Not below the town: the meshes there go with the scene, and its template shares these.
    Instantiate(LoadAsset<Node>("Trailer"), site.At(0.72f, 0.5f) + Vec3{0, 0.7f, 0}, Euler(0, -90, 0));
}
