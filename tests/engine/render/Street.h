/*
 * Builds a scene of nodes under one root: sky, sun and camera first, then road tiles, houses,
 * trees with lamps, and cars. The helpers in namespace street make materials, textures and car
 * meshes; the Add methods shape the rest with a MeshBuilder and hang it in the tree through Put.
 * The flag night is read while the scene is built, so a change of mode needs a new Street. What
 * looks random comes from Chance, which depends on nothing but its seed, so two runs give the same
 * street.
 */
#pragma once
// A street by day or by night: cars on a road between houses, trees and lamps. For pictures, tests and measurements.
#include "engine/core/Node.h"
#include "engine/math/Rotation.h"
#include "engine/render/Camera.h"
#include "engine/render/Environment.h"
#include "engine/render/Flare.h"
#include "engine/render/Light.h"
#include "engine/render/MeshBuilder.h"
#include "engine/render/Model.h"
#include "engine/render/PostEffects.h"
#include "engine/render/Texture.h"
#include <cmath>
#include <vector>

class Street {
public:
    explicit Street(bool night = false);

    Ref<Node> root;
    Ref<Camera> camera; // behind the first car, as a driver sees it
    Ref<Environment> sky;
    Ref<Light> sun;
    // In the order AddCars makes them, so cars[0] is the one the camera starts behind. Moving one
    // of these nodes takes its cabin, wheels and lights along.
    std::vector<Ref<Node>> cars;

    void LookFrom(Vec3 eye, Vec3 at);

private:
    struct CarMeshes {
        Ref<Mesh> body, glass, wheel, headlamps, taillamps, trim;
    };
    // Materials go by the part numbers of the MeshBuilder: part 0 takes the first in the list,
    // part 1 the second. Place and turn, in degrees about the upright axis, count from the parent,
    // not from the world.
    Ref<Model> Put(const char* name, Ref<Node> parent, Ref<Mesh>, std::vector<Ref<Material>>, Vec3 at = {},
                   float turn = 0);
    void AddSky();
    void AddRoad();
    void AddHouses();
    void AddTreesAndLamps();
    void AddCars();
    void AddCar(const CarMeshes&, Colour, Vec3 at, float turn);

    bool night;
};

namespace street {
// Makes a new material at each call, so meshes that should share one have to be given the same
// Ref, as AddRoad does for its tiles.
inline Ref<Material> Look(const char* shader, Colour colour, float smoothness = 0, float metallic = 0)
{
    Ref<Material> material = Material::Create(shader);
    material->Set("_BaseColor", colour);
    material->Set("_Smoothness", smoothness);
    material->Set("_Metallic", metallic);
    return material;
}
inline Ref<Material> Shining(Colour colour, Colour light)
{
    Ref<Material> material = Look("Lit", colour, 0.6f);
    material->SetKeyword("_EMISSION", true);
    material->Set("_EmissionColor", light);
    return material;
}
// Mixes the seed by multiplying and folding high bits down, then takes the low 16 bits, so both 0
// and 1 can come out. It relies on unsigned overflow wrapping round. Seed 0 stays 0 through the
// steps and gives exactly 0.
inline float Chance(int seed) // 0 to 1, the same in every run
{
    uint32_t h = uint32_t(seed) * 2654435761u;
    h = (h ^ h >> 15) * 2246822519u;
    return float((h ^ h >> 13) & 0xffff) / 65535.f;
}

inline Ref<Texture> Grain(int size, float depth) // small stones in asphalt, plaster
{
    // The colour channels of a pixel share one seed, so the grain is grey, and alpha keeps this
    // 255. A depth of 0.28 gives values from 255 down to 183; depth has to stay between 0 and 1,
    // or the value leaves the range of a byte.
    std::vector<uint8_t> pixels(size_t(size) * size * 4, 255);
    for (int i = 0; i < size * size; ++i)
        for (int c = 0; c < 3; ++c) pixels[size_t(i) * 4 + c] = uint8_t(255 - depth * 255 * Chance(i + 7));
    Ref<Texture> texture = Texture::Create(size, size, pixels);
    texture->wrap = Texture::Wrap::Repeat;
    texture->mipLevels = true;
    return texture;
}

// Shared by the wheel mesh, the dark discs of the trim and the placing of the wheels, so these
// stay in line. The radius is also the height of the wheel's centre, which sets the tyre on y = 0.
constexpr float wheelRadius = 0.33f, axleFront = 1.32f, axleRear = -1.34f;

// One ring of a car body: half width, lower edge, height of the shoulder, height of the middle.
inline std::vector<Vec3> Ring(float z, float w, float low, float shoulder, float top)
{
    // One side from the lower edge up, with x as a share of w. It is run through with x negated,
    // then comes the middle, then the same points backwards: 15 in all, open at the bottom. The
    // widest point is 45 % of the way up: with low 0.2 and shoulder 0.86 it lies at 0.497.
    const Vec2 half[] = {{0.86f, low},
                         {0.97f, low + 0.08f},
                         {1, low + (shoulder - low) * 0.45f},
                         {0.985f, shoulder - 0.05f},
                         {0.95f, shoulder},
                         {0.7f, Lerp(shoulder, top, 0.6f)},
                         {0.35f, Lerp(shoulder, top, 0.92f)}};
    std::vector<Vec3> ring;
    for (Vec2 p : half) ring.push_back({-p.x * w, p.y, z});
    ring.push_back({0, top, z});
    // The test comes before the decrement, so the body sees i from 6 down to 0 and the unsigned
    // index does not wrap there.
    for (size_t i = std::size(half); i-- > 0;) ring.push_back({half[i].x * w, half[i].y, z});
    return ring;
}

inline Ref<Mesh> CarBody(bool glass)
{
    MeshBuilder b;
    std::vector<std::vector<Vec3>> rings;
    // Keys hold z in x and three measures in y, z and w, sorted by rising z. The easing makes the
    // measures level out at the keys, so no kink shows there.
    const auto smooth = [&](std::span<const Vec4> keys, float from, float to, int steps, auto&& ring) {
        for (int i = 0; i <= steps; ++i) {
            const float z = Lerp(from, to, float(i) / float(steps));
            // k stops at the last key but one, so k + 1 is there; that takes at least two keys
            // with different z. For the body at z = 0.55, between the keys 0 and 1.1, s is 0.5 and
            // the top is 0.93, halfway from 0.92 to 0.94.
            size_t k = 0;
            while (k + 2 < keys.size() && keys[k + 1].x < z) ++k;
            const float s = SmoothStep(0, 1, Clamp01((z - keys[k].x) / (keys[k + 1].x - keys[k].x)));
            rings.push_back(ring(z, Lerp(keys[k].y, keys[k + 1].y, s), Lerp(keys[k].z, keys[k + 1].z, s),
                                 Lerp(keys[k].w, keys[k + 1].w, s)));
        }
    };
    if (glass) { // the cabin: width at the belt, width at the roof, height
        const Vec4 keys[] = {{-1.75f, 0.72f, 0.6f, 0.9f},
                             {-0.9f, 0.8f, 0.58f, 1.36f},
                             {0.1f, 0.82f, 0.6f, 1.40f},
                             {0.35f, 0.82f, 0.62f, 1.37f},
                             {1.2f, 0.74f, 0.66f, 0.9f}};
        // The belt stays at height 0.86 while the top comes down to 0.9 at both ends, so one shape
        // gives windscreen, side windows and rear window.
        smooth(keys, -1.75f, 1.2f, 40, [](float z, float belt, float roof, float top) {
            return std::vector<Vec3>{{-belt, 0.86f, z},      {-Lerp(belt, roof, 0.8f), Lerp(0.86f, top, 0.8f), z},
                                     {-roof * 0.8f, top, z}, {0, top + 0.03f, z},
                                     {roof * 0.8f, top, z},  {Lerp(belt, roof, 0.8f), Lerp(0.86f, top, 0.8f), z},
                                     {belt, 0.86f, z}};
        });
        b.Loft(rings, false, false, 60);
        return b.Build("Cabin");
    }
    const Vec4 keys[] = {{-2.25f, 0.78f, 0.72f, 0.82f}, {-2.1f, 0.87f, 0.86f, 0.93f}, {-1.4f, 0.9f, 0.88f, 0.97f},
                         {0, 0.9f, 0.86f, 0.92f},       {1.1f, 0.9f, 0.80f, 0.94f},   {1.9f, 0.87f, 0.70f, 0.80f},
                         {2.25f, 0.74f, 0.58f, 0.64f}};
    smooth(keys, -2.25f, 2.25f, 90, [](float z, float w, float shoulder, float top) {
        // The underside rises towards nose and tail: from 0.2 at 1.9 from the middle to 0.3225 at
        // the ends, 2.25.
        const float end = std::fabs(z) > 1.9f ? (std::fabs(z) - 1.9f) * 0.35f : 0;
        return Ring(z, w, 0.2f + end, shoulder, top);
    });
    b.Loft(rings, true, true, 50);
    // The roof is painted like the body: a skin a little above the cabin.
    std::vector<std::vector<Vec3>> roof;
    // This skin has to stay above the cabin or the glass would show through. At z = -0.275, where
    // the sine peaks, its middle is at 1.44 and the cabin's at about 1.417. Change the cabin's
    // heights and these together.
    for (int i = 0; i <= 20; ++i) {
        const float z = Lerp(-0.95f, 0.3f, float(i) / 20);
        const float top = 1.385f + 0.03f * std::sin((z + 0.9f) / 1.25f * pi);
        roof.push_back({{-0.58f, top - 0.05f, z},
                        {-0.5f, top, z},
                        {-0.25f, top + 0.02f, z},
                        {0, top + 0.025f, z},
                        {0.25f, top + 0.02f, z},
                        {0.5f, top, z},
                        {0.58f, top - 0.05f, z}});
    }
    b.Loft(roof, false, false, 60);
    return b.Build("Body");
}

inline Ref<Mesh> Wheel()
{
    MeshBuilder b;
    b.smoothSides = 36;
    // The profiles are pairs of radius and height along the axis; this quarter turn lays the axis
    // along x, across the car.
    const Quat side = Euler({0, 0, 90});
    const Vec2 tyre[] = {{0.21f, -0.1f},       {0.29f, -0.11f}, {wheelRadius, -0.08f},
                         {wheelRadius, 0.08f}, {0.29f, 0.11f},  {0.21f, 0.1f}};
    b.Part(0).At({}, side).Lathe(tyre, 40);
    // Starts and ends at radius 0, which closes the disc. Its lip at 0.215 reaches just past the
    // tyre's inner edge of 0.21, so no gap shows between them.
    const Vec2 rim[] = {{0, -0.04f}, {0.19f, -0.04f}, {0.215f, -0.105f}, {0.215f, 0.105f}, {0.19f, 0.04f}, {0, 0.04f}};
    b.Part(1).Lathe(rim, 30);
    for (int i = 0; i < 10; ++i) {
        // The spokes stand 36 degrees apart about the axle and span radius 0.005 to 0.195. At 0.17
        // wide they stand out of the disc, 0.08 thick, but stay within the lip, 0.21 wide.
        const Quat turn = Euler({float(i) * 36, 0, 0});
        b.At({}, turn).Box({0.17f, 0.19f, 0.035f}, {0, 0.1f, 0});
    }
    return b.Build("Wheel");
}
} // namespace street

inline Street::Street(bool byNight) : night(byNight)
{
    // Comes first, since the Add methods hang their nodes on it.
    root = NewNode("Street");
    AddSky();
    AddRoad();
    AddHouses();
    AddTreesAndLamps();
    AddCars();
}

inline Ref<Model> Street::Put(const char* name, Ref<Node> parent, Ref<Mesh> mesh, std::vector<Ref<Material>> materials,
                              Vec3 at, float turn)
{
    Ref<Node> node = NewNode(name, parent);
    node->SetLocalPosition(at);
    node->SetLocalRotation(Euler({0, turn, 0}));
    Ref<Model> model = node->Add<Model>();
    model->mesh = mesh;
    model->materials = std::move(materials);
    return model;
}

inline void Street::AddSky()
{
    sky = NewNode("Sky", root)->Add<Environment>();
    sun = NewNode("Sun", root)->Add<Light>();
    sun->shape = LightShape::Directional;
    sun->shadows = true;
    sun->node->SetRotation(Euler({42, -38, 0}));
    sun->colour = {1, 0.95f, 0.86f, 1};
    if (night) {
        sky->SetNight();
        sun->colour = {0.55f, 0.65f, 1, 1};
        sun->intensity = 0.1f;
    }
    camera = NewNode("Camera", root)->Add<Camera>();
    camera->node->tag = "MainCamera";
    camera->antiAliasing = AntiAliasing::Fxaa;
    camera->node->Add<PostEffects>();
    LookFrom({-2.1f, 2.0f, -6.2f}, {-1.6f, 1.0f, 4});
}

// Takes world positions. They must differ, because their difference is the direction of view. It
// needs the camera, so AddSky calls it last.
inline void Street::LookFrom(Vec3 eye, Vec3 at)
{
    camera->node->SetPosition(eye);
    camera->node->SetRotation(LookAlong(at - eye));
}

inline void Street::AddRoad()
{
    using namespace street;
    const Ref<Texture> grain = Grain(128, 0.28f);
    const Ref<Material> asphalt = Look("Lit", {0.36f, 0.36f, 0.37f, 1}, 0.15f),
                        paint = Look("Lit", {0.9f, 0.9f, 0.88f, 1}), slabs = Look("Lit", {0.62f, 0.61f, 0.59f, 1}),
                        grass = Look("Lit", {0.30f, 0.42f, 0.20f, 1});
    for (const Ref<Material>& m : {asphalt, slabs, grass}) m->Set("_BaseMap", grain);

    MeshBuilder b;
    // The tile is 20 long and repeats along z. Its dashes have centres 10 apart, and the next
    // tile's first dash lies at 15.5, 10 after 5.5, so the rhythm runs on across the joint. The
    // paint floats 0.012 above the asphalt; at the same height the two would flicker.
    b.At({0, 0, 0}).Part(0).Plane({8, 20}, 4, 10);
    b.Part(1).At({0, 0.012f, -4.5f}).Plane({0.14f, 4}).At({0, 0.012f, 5.5f}).Plane({0.14f, 4});
    for (float side : {-1.f, 1.f}) {
        b.Part(1).At({side * 3.75f, 0.012f, 0}).Plane({0.12f, 20});
        // The pavement begins at x = 4, where the road ends, and reaches from -0.02 to 0.14 in
        // height, so trees and lamps placed at 0.1 have their feet inside it.
        b.Part(2).At({side * 5.75f, 0.06f, 0}).Box({3.5f, 0.16f, 20});
    }
    const Ref<Mesh> tile = b.Build("Road");
    for (int i = -3; i < 25; ++i) Put("Road", root, tile, {asphalt, paint, slabs}, {0, 0, float(i) * 20});
    // The builder is used again without setting part or place, which counts on Build having reset
    // both. The fields go to -0.05, below the road and the underside of the pavement.
    const Ref<Mesh> field = b.Plane({30, 30}, 3, 3).Build("Field");
    for (int i = -4; i < 30; ++i)
        for (int j = -8; j < 8; ++j) Put("Field", root, field, {grass}, {float(j) * 30 + 15, -0.05f, float(i) * 30});
}

inline void Street::AddHouses()
{
    using namespace street;
    const Colour walls[] = {{0.80f, 0.74f, 0.64f, 1},
                            {0.62f, 0.36f, 0.28f, 1},
                            {0.84f, 0.82f, 0.78f, 1},
                            {0.56f, 0.60f, 0.62f, 1},
                            {0.78f, 0.62f, 0.44f, 1}};
    const Ref<Texture> plaster = Grain(64, 0.1f);
    const Ref<Material> window = Look("Lit", {0.10f, 0.12f, 0.14f, 1}, 0.95f),
                        frame = Look("Lit", {0.9f, 0.9f, 0.88f, 1}), roof = Look("Lit", {0.36f, 0.22f, 0.18f, 1}, 0.1f);
    // Part 4 of the house is there by day as well and then gets the same material as the dark
    // windows, so the mesh does not depend on night.
    const Ref<Material> warm = night ? Shining({0.5f, 0.4f, 0.3f, 1}, {1.0f, 0.78f, 0.45f, 1}) : window;
    for (int kind = 0; kind < 5; ++kind) {
        const int floors = 2 + kind % 3, columns = 4;
        const float width = 14, height = float(floors) * 3.2f, depth = 10;
        MeshBuilder b;
        // The front wall lies in the plane x = 0 and the house goes back from there to x = 10, so
        // the place given to Put is that of the front.
        b.Part(0).Box({depth, height, width}, {depth / 2, height / 2, 0});
        const Vec2 gable[] = {{-0.4f, height}, {depth / 2, height + 3.2f}, {depth + 0.4f, height}};
        b.Part(3).Extrude(gable, -width / 2 - 0.2f, width / 2 + 0.2f);
        for (int f = 0; f < floors; ++f)
            for (int c = 0; c < columns; ++c) {
                const Vec3 at{0, float(f) * 3.2f + 1.7f, (float(c) - 1.5f) * 3.2f};
                // Floor and column stay below 10, so no two windows share a seed. The house itself
                // is not part of it: houses of one kind have the same windows lit.
                const bool lit = Chance(kind * 100 + f * 10 + c) < 0.4f;
                // The pane stands 0.03 out of the wall and the bars at its sides 0.06, so their
                // faces do not share a plane and flicker.
                b.Part(lit ? 4 : 1).Box({0.06f, 1.5f, 1.1f}, at);
                b.Part(2).Box({0.16f, 0.1f, 1.3f}, at + Vec3{-0.02f, -0.8f, 0});
                for (float s : {-1.f, 1.f}) b.Box({0.12f, 1.6f, 0.08f}, at + Vec3{0, 0, s * 0.58f});
                b.Box({0.12f, 0.08f, 1.24f}, at + Vec3{0, 0.78f, 0}).Box({0.1f, 1.5f, 0.05f}, at);
            }
        const Ref<Material> wall = Look("Lit", walls[kind]);
        wall->Set("_BaseMap", plaster);
        const Ref<Mesh> mesh = b.Build("House");
        for (int i = kind; i < 30; i += 5) {
            Put("House", root, mesh, {wall, window, frame, roof, warm}, {8.2f + Chance(i) * 2, 0, float(i) * 15 - 20});
            // Here i * 7 % 30 shuffles the places. 7 and 30 have no common factor, so no place is
            // taken twice: i = 1 goes to place 7, z = 83. The half turn makes the front face the
            // road.
            Put("House", root, mesh, {wall, window, frame, roof, warm},
                {-8.2f - Chance(i + 50) * 2, 0, float((i * 7) % 30) * 15 - 22}, 180);
        }
    }
}

inline void Street::AddTreesAndLamps()
{
    using namespace street;
    MeshBuilder b;
    b.smoothSides = 10;
    b.Part(0).Cylinder(0.16f, 2.6f, {0, 1.3f, 0}, 0.1f);
    b.smoothSides = 14;
    for (int i = 0; i < 7; ++i)
        b.Part(1).Sphere(0.8f + 0.5f * Chance(i),
                         {Chance(i + 10) * 2 - 1, 3.2f + Chance(i + 20) * 1.6f, Chance(i + 30) * 2 - 1});
    const Ref<Mesh> tree = b.Build("Tree");
    b.smoothSides = 12;
    b.Part(0).Cylinder(0.07f, 6, {0, 3, 0}, 0.05f).Box({1.6f, 0.07f, 0.09f}, {0.75f, 6, 0});
    b.Part(1).Box({0.6f, 0.05f, 0.22f}, {1.4f, 5.95f, 0});
    const Ref<Mesh> post = b.Build("Lamp");

    const Ref<Material> bark = Look("Lit", {0.34f, 0.26f, 0.2f, 1}), leaves = Look("Lit", {0.26f, 0.40f, 0.16f, 1}),
                        steel = Look("Lit", {0.42f, 0.44f, 0.46f, 1}, 0.5f, 0.6f),
                        bulb = night ? Shining({1, 0.9f, 0.7f, 1}, {1.7f, 1.4f, 1.0f, 1}) : steel;
    for (int i = 0; i < 18; ++i) {
        const float side = i % 2 ? 1.f : -1.f, z = float(i) * 18 + 6;
        Put("Tree", root, tree, {bark, leaves}, {side * 6.6f, 0.1f, z}, float(i) * 70);
        // Tree and lamp stand on opposite sides and swap with each i. The arm points to +x, so a
        // lamp at x = 4.3 is turned by 180 degrees and its head comes to 2.9, over the road.
        const Ref<Model> lamp = Put("Lamp", root, post, {steel, bulb}, {-side * 4.3f, 0.1f, z}, side < 0 ? 180 : 0);
        if (!night) continue;
        const Ref<Node> head = NewNode("Light", lamp->node);
        // Just under the bulb's box, whose lower side is at 5.925, and pointing straight down.
        head->SetLocalPosition({1.4f, 5.8f, 0});
        head->SetLocalRotation(Euler({90, 0, 0}));
        const Ref<Light> light = head->Add<Light>();
        light->shape = LightShape::Spot;
        light->spotAngle = 140;
        light->colour = {1, 0.82f, 0.58f, 1};
        light->range = 16;
        light->intensity = 1.6f;
    }
}

inline void Street::AddCars()
{
    using namespace street;
    MeshBuilder b;
    CarMeshes meshes{CarBody(false), CarBody(true), Wheel(), {}, {}, {}};
    for (float side : {-1.f, 1.f}) b.RoundedBox({0.38f, 0.13f, 0.2f}, 0.05f, 4, {side * 0.55f, 0.6f, 2.1f});
    meshes.headlamps = b.Build("Headlamps");
    for (float side : {-1.f, 1.f}) b.RoundedBox({0.42f, 0.12f, 0.12f}, 0.04f, 4, {side * 0.55f, 0.76f, -2.2f});
    meshes.taillamps = b.Build("Taillamps");
    b.smoothSides = 40;
    // Discs of radius 0.40 around tyres of 0.33 leave a dark ring of 0.07, like a wheel arch. The
    // tyre reaches 0.95 in x and the disc 0.91, so the tyre stays in front.
    for (float z : {axleFront, axleRear})
        for (float side : {-1.f, 1.f}) b.At({side * 0.87f, wheelRadius, z}, Euler({0, 0, 90})).Cylinder(0.40f, 0.08f);
    // At({}) goes back to the middle of the car; the boxes would otherwise be placed from the last
    // wheel.
    b.At({}).Box({1.2f, 0.16f, 0.06f}, {0, 0.38f, 2.2f}).Box({0.52f, 0.12f, 0.03f}, {0, 0.5f, -2.26f});
    meshes.trim = b.Build("Trim");

    // Cars at negative x face +z and those at positive x come the other way, hence their half
    // turn. This one has to stay first and near this place, because AddSky aims the camera from
    // behind it.
    AddCar(meshes, {0.72f, 0.05f, 0.04f, 1}, {-1.9f, 0, 0}, 0);
    AddCar(meshes, {0.06f, 0.16f, 0.42f, 1}, {-1.8f, 0, 14}, 0);
    AddCar(meshes, {0.85f, 0.86f, 0.88f, 1}, {1.9f, 0, 9}, 180);
    AddCar(meshes, {0.05f, 0.05f, 0.06f, 1}, {1.9f, 0, 32}, 180);
    AddCar(meshes, {0.90f, 0.62f, 0.08f, 1}, {-1.9f, 0, 40}, 0);
    AddCar(meshes, {0.30f, 0.42f, 0.34f, 1}, {1.9f, 0, 60}, 180);
}

inline void Street::AddCar(const CarMeshes& meshes, Colour colour, Vec3 at, float turn)
{
    using namespace street;
    const Ref<Material> paint = Look("Car Paint", colour, 0.9f), glass = Look("Glass", {0.05f, 0.06f, 0.07f, 0.8f}, 1),
                        rubber = Look("Lit", {0.09f, 0.09f, 0.09f, 1}, 0.1f),
                        black = Look("Lit", {0.04f, 0.04f, 0.04f, 1}),
                        alloy = Look("Lit", {0.75f, 0.76f, 0.78f, 1}, 0.7f, 0.8f);
    const Ref<Material> head = Shining({0.85f, 0.87f, 0.9f, 1}, {1.9f, 1.85f, 1.7f, 1}),
                        tail = Shining({0.5f, 0.03f, 0.03f, 1}, {1.5f, 0.12f, 0.08f, 1});
    // Shining has switched the glow on; by day this takes it off again and leaves the colour set.
    for (const Ref<Material>& lamp : {head, tail}) lamp->SetKeyword("_EMISSION", night);
    // The body's node stands for the whole car; the other pieces become its children and are
    // placed from its origin, at ground level in the middle.
    const Ref<Model> body = Put("Car", root, meshes.body, {paint}, at, turn);
    const Ref<Node> car = body->node;
    cars.push_back(car);
    Put("Cabin", car, meshes.glass, {glass});
    Put("Trim", car, meshes.trim, {black});
    Put("Headlamps", car, meshes.headlamps, {head});
    Put("Taillamps", car, meshes.taillamps, {tail});
    for (float z : {axleFront, axleRear})
        for (float side : {-1.f, 1.f}) Put("Wheel", car, meshes.wheel, {rubber, alloy}, {side * 0.84f, wheelRadius, z});
    for (float side : {-1.f, 1.f}) {
        const Ref<Node> lamp = NewNode("Headlight", car);
        lamp->SetLocalPosition({side * 0.55f, 0.62f, 2.25f});
        // Tilted 5 degrees down: from a height of 0.62 the middle of the beam meets the road about
        // 7 ahead.
        lamp->SetLocalRotation(Euler({5, 0, 0}));
        const Ref<Light> light = lamp->Add<Light>();
        light->shape = LightShape::Spot;
        light->spotAngle = 55;
        light->range = 40;
        // Light and flare are made by day too, with intensity 0, so a car has the same nodes in
        // both modes. The street lamps differ: by day they get no light.
        light->intensity = night ? 2.5f : 0;
        const Ref<Flare> flare = lamp->Add<Flare>();
        flare->attenuateByShape = true;
        flare->intensity = night ? 1 : 0;
    }
}
