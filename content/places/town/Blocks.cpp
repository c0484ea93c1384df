#include "content/places/town/Blocks.h"
#include "content/places/Surfaces.h"
#include "content/places/town/Greenery.h"
#include "content/places/town/StreetMap.h"
#include "content/places/town/StreetThings.h"
#include "content/places/town/TownMesh.h"
#include "engine/core/Assets.h"
#include "engine/math/Numbers.h"
#include "engine/math/Rotation.h"
#include "engine/physics/Collider.h"
#include "engine/render/Model.h"

namespace {
using Use = TownPlan::Use;
constexpr float bevel = 0.1f; // m, so that wheels roll up a kerb instead of jumping

void AddHull(Ref<Node> node, std::vector<Vec3> points)
{
    const Ref<CollisionMesh> mesh = NewAsset<CollisionMesh>("Ground");
    mesh->vertices = std::move(points);
    for (uint32_t i = 0; i + 2 < uint32_t(mesh->vertices.size()); ++i) mesh->indices.insert(mesh->indices.end(), {0, i + 1, i + 2});
    const Ref<MeshCollider> collider = node->Add<MeshCollider>();
    collider->mesh = mesh;
    collider->convex = true;
}

// The whole block as one body: no seams between pavement and yard. Few points, or physics rounds the shape off.
void AddSolidBlock(const StreetMap& map, const StreetMap::Block& block, Ref<Node> node)
{
    std::vector<Vec3> points;
    const Vec3 centre = block.Centre();
    constexpr float deep = 0.3f; // m; the slope of the kerb goes on below the road
    for (const auto& [junction, number] : block.corners) {
        const std::vector<Vec3>& kerb = map.junctions[junction].corners[number].kerb;
        const size_t step = kerb.size() > 2 ? 2 : 1, first = kerb.size() > 2 ? 1 : 0;
        for (size_t i = first; i < kerb.size() - first; i += step) {
            const Vec3 in = Normalized(centre - kerb[i]) * bevel;
            points.push_back(kerb[i] - in * (deep / kerbHeight) - Vec3{0, deep, 0});
            points.push_back(kerb[i] + in + Vec3{0, kerbHeight, 0});
        }
    }
    AddHull(node, std::move(points));
}

void AddPavementAlone(const StreetMap& map, const StreetMap::Block& block, Ref<Node> node)
{
    const auto strip = [&](Vec3 kerbFrom, Vec3 kerbTo, Vec3 outerFrom, Vec3 outerTo) {
        const Vec3 down{0, -0.5f, 0}, up{0, kerbHeight, 0}, in = Normalized(outerFrom + outerTo - kerbFrom - kerbTo) * bevel;
        AddHull(node, {kerbFrom + down, kerbTo + down, outerFrom + down, outerTo + down, kerbFrom, kerbTo, kerbFrom + in + up,
                       kerbTo + in + up, outerFrom + up, outerTo + up});
    };
    for (const StreetMap::Side& side : block.sides) {
        const StreetMap::Road& road = map.roads[side.road];
        if (road.plan->pavement <= 0) continue;
        const StreetMap::Station &a = road.line.front(), &b = road.line.back();
        const float s = side.forward ? 1.f : -1.f;
        strip(a.at + a.right * (s * road.half), b.at + b.right * (s * road.half), a.at + a.right * (s * road.Outer()),
              b.at + b.right * (s * road.Outer()));
    }
    for (const auto& [junction, number] : block.corners) {
        const StreetMap::Corner& corner = map.junctions[junction].corners[number];
        if (Distance(corner.kerb.front(), corner.outerFrom) < 0.1f || Distance(corner.kerb.back(), corner.outerTo) < 0.1f) continue;
        for (size_t i = 0; i + 1 < corner.kerb.size(); ++i)
            if (Distance(corner.kerb[i], corner.kerb[i + 1]) > 0.05f)
                strip(corner.kerb[i], corner.kerb[i + 1], corner.inner, corner.inner + (corner.kerb[i + 1] - corner.kerb[i]) * 0.1f);
    }
}

void Fill(MeshBuilder& mesh, const StreetMap::Block& block, Colour colour)
{
    const std::vector<Vec3> outline = block.Outline();
    const Vec3 up{0, kerbHeight, 0}, centre = block.Centre() + up;
    mesh.colour = colour;
    for (size_t i = 0; i < outline.size(); ++i) {
        const Vec3 corners[] = {centre, outline[i] + up, outline[(i + 1) % outline.size()] + up};
        mesh.Triangles(corners);
    }
}

// A point of the block by shares of its width and depth, 0 to 1; right for four-sided ones.
Vec3 Inside(const StreetMap::Block& block, float x, float z)
{
    const std::vector<Vec3> o = block.Outline();
    const size_t n = o.size();
    size_t first = 0; // the south-western corner
    for (size_t i = 1; i < n; ++i)
        if (o[i].x + o[i].z < o[first].x + o[first].z) first = i;
    size_t second = first, third = first, fourth = first;
    for (size_t i = 0; i < n; ++i) {
        if (o[i].z - o[i].x > o[second].z - o[second].x) second = i;
        if (o[i].x + o[i].z > o[third].x + o[third].z) third = i;
        if (o[i].x - o[i].z > o[fourth].x - o[fourth].z) fourth = i;
    }
    return Lerp(Lerp(o[first], o[fourth], x), Lerp(o[second], o[third], x), z) + Vec3{0, kerbHeight, 0};
}

void AddBoxCollider(Ref<Node> node, Vec3 centre, Vec3 size)
{
    const Ref<BoxCollider> box = node->Add<BoxCollider>();
    box->centre = centre, box->size = size;
}

void BuildCourtyard(const StreetMap::Block& block, MeshBuilder& mesh, Dice& dice)
{
    for (int i = 0; i < 7; ++i)
        AddTree(mesh, dice.Chance(0.3f) ? TreeKind::Tall : TreeKind::Round, Inside(block, dice.Range(0.3f, 0.7f), dice.Range(0.3f, 0.7f)),
                dice.Range(7.f, 13.f), dice);
}

void BuildSquare(const StreetMap::Block& block, Ref<Node> node, MeshBuilder& mesh, Dice& dice)
{
    const Vec3 middle = Inside(block, 0.5f, 0.5f);
    const auto disc = [&](float radius, float height, Colour colour) {
        mesh.colour = colour;
        const Vec2 outline[] = {{radius, 0}, {radius, height}, {0, height}};
        mesh.At(middle).Lathe(outline, 20).At({});
    };
    mesh.smoothSides = 32;
    disc(24, 0.015f, {0.72f, 0.67f, 0.60f, 1});
    disc(17, 0.03f, {0.60f, 0.56f, 0.52f, 1});
    // A fountain: basin, water, and a column with bowls.
    const Vec2 basin[] = {{7.2f, 0}, {7.2f, 0.75f}, {6.7f, 0.75f}, {6.7f, 0.45f}};
    mesh.colour = {0.80f, 0.78f, 0.73f, 1};
    mesh.At(middle).Lathe(basin, 20);
    mesh.colour = {0.36f, 0.56f, 0.64f, 1};
    const Vec2 water[] = {{6.7f, 0.5f}, {0, 0.5f}};
    mesh.Lathe(water, 20);
    mesh.smoothSides = 16;
    mesh.colour = {0.84f, 0.82f, 0.77f, 1};
    const Vec2 column[] = {{1.1f, 0.3f}, {0.5f, 0.9f}, {0.4f, 2.2f}, {2.6f, 2.8f}, {2.7f, 3}, {0.35f, 2.9f}, {0.3f, 4.3f}, {1.3f, 4.7f}, {1.35f, 4.85f}, {0.2f, 4.8f}, {0.25f, 5.8f}, {0, 6.3f}};
    mesh.Lathe(column, 50).At({});
    AddBoxCollider(node, middle + Vec3{0, 0.3f, 0}, {13.2f, 1.2f, 7}), AddBoxCollider(node, middle + Vec3{0, 0.3f, 0}, {7, 1.2f, 13.2f});
    AddBoxCollider(node, middle + Vec3{0, 3, 0}, {1.4f, 6, 1.4f});

    for (int i = 0; i < 8; ++i) { // flower beds
        constexpr Colour flowers[] = {{0.86f, 0.30f, 0.34f, 1}, {0.94f, 0.76f, 0.30f, 1}, {0.72f, 0.46f, 0.76f, 1}, {0.95f, 0.93f, 0.88f, 1}};
        const float angle = float(i) * 45 * degreesToRadians;
        const Vec3 out{std::cos(angle), 0, std::sin(angle)};
        mesh.colour = {0.80f, 0.78f, 0.73f, 1};
        mesh.At(middle + out * 20.5f, LookAlong(out)).Box({5, 0.45f, 1.8f}, {0, 0.22f, 0}).At({});
        for (int f = 0; f < 4; ++f) {
            const Vec3 at = middle + out * 20.5f + Vec3{-out.z, 0, out.x} * (float(f) * 1.2f - 1.8f) + Vec3{0, 0.35f, 0};
            AddBush(mesh, at, 0.7f, dice);
            mesh.colour = flowers[i % 4];
            mesh.smoothSides = 5;
            mesh.Sphere(0.26f, at + Vec3{0, 0.28f, 0});
            mesh.smoothSides = 16;
        }
        AddBoxCollider(node, middle + out * 20.5f + Vec3{0, 0.3f, 0}, {2.6f, 0.6f, 2.6f});
    }
    for (int i = 0; i < 12; ++i) { // a cafe in the sun
        const Vec3 at = Inside(block, 0.07f + 0.05f * float(i / 3), 0.84f + 0.05f * float(i % 3));
        constexpr Colour cloths[] = {{0.86f, 0.30f, 0.24f, 1}, {0.95f, 0.93f, 0.88f, 1}};
        mesh.smoothSides = 8;
        mesh.colour = {0.90f, 0.90f, 0.88f, 1};
        const Vec2 table[] = {{0.04f, 0}, {0.04f, 0.7f}, {0.5f, 0.72f}, {0, 0.75f}}, shade[] = {{1.5f, 2.15f}, {0, 2.75f}}, under[] = {{0, 2.7f}, {1.5f, 2.15f}};
        mesh.At(at).Lathe(table, 20).Cylinder(0.025f, 2.6f, {0, 1.3f, 0});
        mesh.colour = cloths[(i + i / 3) % 2];
        mesh.Lathe(shade, 10).Lathe(under, 10);
        mesh.colour = {0.44f, 0.34f, 0.26f, 1};
        for (const float side : {-0.85f, 0.85f}) mesh.Box({0.42f, 0.06f, 0.42f}, {side, 0.45f, 0}).Box({0.05f, 0.5f, 0.42f}, {side * 1.22f, 0.7f, 0}).Box({0.3f, 0.44f, 0.06f}, {side, 0.22f, 0});
        mesh.At({}).smoothSides = 16;
    }
    for (int i = 0; i < 24; ++i) { // two rings of trees, open towards the streets
        const float angle = (float(i / 2 * 2) + (i % 2 ? 1.2f : 0.8f)) * 15 * degreesToRadians;
        if (i / 2 % 3 == 0 || std::cos(angle) > 0.75f) continue; // there stands the church
        const Vec3 at = middle + Vec3{std::cos(angle), 0, std::sin(angle)} * (i % 2 ? 31.f : 31.5f);
        AddTree(mesh, TreeKind::Round, at, dice.Range(7.f, 8.5f), dice);
        AddBoxCollider(node, at + Vec3{0, 1.5f, 0}, {0.4f, 3, 0.4f}), AddBoxCollider(node, at + Vec3{0, 5.3f, 0}, {4, 3.6f, 4});
    }
    for (const float z : {0.12f, 0.88f}) {
        AddPosterColumn(mesh, Inside(block, 0.62f, z));
        AddBoxCollider(node, Inside(block, 0.62f, z) + Vec3{0, 1.5f, 0}, {1.1f, 3, 1.1f});
    }
    for (int i = 0; i < 8; ++i) { // benches that look at the water
        const float angle = (22.5f + float(i) * 45) * degreesToRadians;
        const Vec3 out{std::cos(angle), 0, std::sin(angle)};
        AddBench(mesh, middle + out * 13, LookAlong(-out));
    }
}

void BuildPark(const StreetMap::Block& block, Ref<Node> node, MeshBuilder& mesh, Dice& dice)
{
    mesh.colour = palette::gravel;
    const Vec3 lift{0, 0.015f, 0};
    Vec3 last = Inside(block, 0.5f, 0);
    const auto bend = [](float z) { return 0.5f + 0.2f * std::sin(z * 9); };
    for (int i = 1; i <= 24; ++i) { // a path that winds through
        const Vec3 next = Inside(block, bend(float(i) / 24), float(i) / 24), side{1.6f, 0, 0};
        mesh.Quad(last - side + lift, next - side + lift, next + side + lift, last + side + lift);
        last = next;
    }
    mesh.smoothSides = 28;
    const Vec3 pond = Inside(block, 0.3f, 0.62f);
    MeshBuilder water;
    water.smoothSides = 28;
    const Vec2 surface[] = {{13, 0.02f}, {0, 0.02f}};
    water.At(pond, {}, {0.8f, 1, 1.3f}).Lathe(surface);
    AddMesh(node, "Pond", water)->materials = {surfaces::Water()};
    mesh.At(pond, {}, {0.8f, 1, 1.3f});
    mesh.colour = {0.60f, 0.57f, 0.52f, 1};
    const Vec2 shore[] = {{13.9f, 0}, {13.4f, 0.25f}, {13, 0.02f}};
    mesh.Lathe(shore, 60).At({});
    for (int i = 0; i < 110; ++i) {
        const float x = dice.Range(0.04f, 0.96f), z = dice.Range(0.02f, 0.98f);
        const Vec3 at = Inside(block, x, z);
        if (std::fabs(x - bend(z)) < 0.06f || Distance(at, pond) < 20) continue;
        if (dice.Chance(0.3f)) {
            AddBush(mesh, at, dice.Range(0.7f, 1.4f), dice);
            continue;
        }
        const TreeKind kinds[] = {TreeKind::Round, TreeKind::Round, TreeKind::Tall, TreeKind::Fir};
        AddTree(mesh, dice.Pick(kinds), at, dice.Range(7.f, 14.f), dice);
        AddBoxCollider(node, at + Vec3{0, 1.5f, 0}, {0.5f, 3, 0.5f});
    }
}

// A ramp to jump from: the car drives up along +z of its frame.
void AddRamp(Ref<Node> parent, MeshBuilder& mesh, Vec3 foot, float yaw, Vec3 size)
{
    const Ref<Node> ramp = NewNode("Ramp", parent);
    ramp->SetPose(foot, Euler(0, yaw, 0));
    const float w = size.x / 2;
    const Vec3 a{-w, 0, 0}, b{w, 0, 0}, c{-w, 0, size.z}, d{w, 0, size.z}, up{0, size.y, 0};
    AddHull(ramp, {a, b, c, d, c + up, d + up});
    mesh.At(foot, Euler(0, yaw, 0));
    constexpr int boards = 8;
    for (int i = 0; i < boards; ++i) {
        const float s = float(i) / boards, t = float(i + 1) / boards;
        mesh.colour = i == boards - 1 ? Colour{0.90f, 0.32f, 0.16f, 1} : i % 2 ? Colour{0.74f, 0.60f, 0.42f, 1} : Colour{0.68f, 0.54f, 0.37f, 1};
        mesh.Quad(Lerp(a, c + up, s), Lerp(a, c + up, t), Lerp(b, d + up, t), Lerp(b, d + up, s));
    }
    mesh.colour = {0.46f, 0.44f, 0.42f, 1};
    const Vec3 left[] = {a, c, c + up}, right[] = {b, d + up, d};
    mesh.Triangles(left), mesh.Triangles(right);
    mesh.Quad(d, d + up, c + up, c).At({});
}

void BuildYard(const StreetMap::Block& block, Ref<Node> node, MeshBuilder& mesh, Dice& dice)
{
    AddRamp(node, mesh, Inside(block, 0.5f, 0.16f), 0, {5, 1.5f, 9});
    AddRamp(node, mesh, Inside(block, 0.5f, 0.84f), 180, {5, 1.5f, 9});
    AddRamp(node, mesh, Inside(block, 0.2f, 0.5f), 90, {4, 0.8f, 6});
    mesh.colour = palette::paint;
    for (const float row : {0.3f, 0.7f}) // bays to park in
        for (int i = 0; i < 14; ++i) {
            const Vec3 at = Inside(block, 0.28f + 0.035f * float(i), row) + Vec3{0, 0.012f, 0};
            mesh.Quad(at + Vec3{-0.06f, 0, -2.4f}, at + Vec3{-0.06f, 0, 2.4f}, at + Vec3{0.06f, 0, 2.4f}, at + Vec3{0.06f, 0, -2.4f});
        }
    constexpr Colour paints[] = {{0.70f, 0.30f, 0.22f, 1}, {0.24f, 0.42f, 0.58f, 1}, {0.36f, 0.50f, 0.36f, 1}, {0.84f, 0.68f, 0.34f, 1}};
    for (int i = 0; i < 9; ++i) { // containers along the edges
        const float along = 0.1f + 0.1f * float(i);
        const Vec3 at = Inside(block, i % 2 ? 0.93f : 0.07f, along);
        const int high = dice.Range(1, 3);
        for (int h = 0; h < high; ++h) {
            mesh.colour = dice.Pick(paints);
            mesh.At(at + Vec3{0, 2.6f * float(h), 0}).Box({2.45f, 2.58f, 6.1f}, {0, 1.3f, 0}).At({});
        }
        AddBoxCollider(node, at + Vec3{0, 1.3f * float(high), 0}, {2.45f, 2.6f * float(high), 6.1f});
    }
    Instantiate(LoadAsset<Node>("Trailer"), Inside(block, 0.72f, 0.5f) + Vec3{0, 0.7f, 0}, Euler(0, -90, 0), node);
}
} // namespace

void BuildBlocks(const StreetMap& map, Ref<Node> town)
{
    const Ref<Node> blocks = NewNode("Blocks", town);
    Dice dice(31);
    for (const StreetMap::Block& block : map.blocks) {
        const Ref<Node> node = NewNode("Block", blocks);
        if (block.Open()) {
            AddPavementAlone(map, block, node);
            continue;
        }
        AddSolidBlock(map, block, node);
        MeshBuilder ground, things;
        Fill(ground, block, block.use == Use::Houses || block.use == Use::Park ? palette::grass
                            : block.use == Use::Yard ? palette::parking : palette::paving);
        if (block.use == Use::Houses) BuildCourtyard(block, things, dice);
        else if (block.use == Use::Square) BuildSquare(block, node, things, dice);
        else if (block.use == Use::Park) BuildPark(block, node, things, dice);
        else if (block.use == Use::Yard) BuildYard(block, node, things, dice);
        AddMesh(node, "Ground", ground);
        AddMesh(node, "Things", things, true);
    }
}
