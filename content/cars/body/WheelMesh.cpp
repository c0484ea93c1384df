#include "content/cars/body/WheelMesh.h"
#include "content/cars/CarData.h"
#include "engine/math/Rotation.h"
#include "engine/render/Mesh.h"
#include "engine/render/MeshBuilder.h"

namespace {

constexpr Colour rubber{0.20f, 0.20f, 0.21f, 1}, discMetal{0.55f, 0.55f, 0.57f, 1}, hubBlack{0.25f, 0.25f, 0.26f, 1};

// Outlines have x = distance from the axle and y = way outwards.
std::vector<Vec2> TyreOutline(const CarData::Tyre& tyre)
{
    const float r = tyre.radius, rim = tyre.rimRadius, half = tyre.width / 2;
    std::vector<Vec2> outline{{rim, -half * 0.78f},           {rim + 0.012f, -half * 0.92f},
                              {(rim + r) / 2, -half * 1.04f}, {r - 0.022f, -half * 0.96f},
                              {r - 0.006f, -half * 0.82f},    {r, -half * 0.66f}};
    for (float groove : {-0.3f, 0.3f}) {
        const float at = half * groove, wide = 0.006f;
        outline.insert(
            outline.end(),
            {{r, at - wide}, {r - 0.009f, at - wide * 0.6f}, {r - 0.009f, at + wide * 0.6f}, {r, at + wide}});
    }
    for (size_t i = 6; i-- > 0;) outline.push_back({outline[i].x, -outline[i].y});
    return outline;
}

// One arm from the hub to the rim's edge; angles in degrees.
void AddSpoke(MeshBuilder& mesh, const CarData& car, Quat upright, float angle, float lean)
{
    const CarData::Rim& rim = car.rim;
    const float half = car.tyre.width / 2, end = car.tyre.rimRadius - 0.012f;
    std::vector<std::vector<Vec3>> sections;
    constexpr int steps = 4;
    for (int i = 0; i <= steps; ++i) {
        const float s = float(i) / steps, r = 0.035f + (end - 0.035f) * s;
        const float face = half * (0.62f + 0.24f * s) - rim.dish * (1 - s) * (1 - s); // higher outside
        const float wide = rim.spokeWidth * (0.62f + 0.38f * std::fabs(2 * s - 0.8f)), deep = 0.045f - 0.02f * s;
        const float aside = std::sin(lean * degreesToRadians) * r * s;
        sections.push_back({{aside - wide * 0.5f, face - 0.010f, r},
                            {aside - wide * 0.3f, face, r},
                            {aside + wide * 0.3f, face, r},
                            {aside + wide * 0.5f, face - 0.010f, r},
                            {aside + wide * 0.35f, face - deep, r},
                            {aside - wide * 0.35f, face - deep, r}});
    }
    mesh.At({}, upright * Euler(0, angle, 0)).Loft(sections, true, false, 35);
}

} // namespace

Ref<Mesh> BuildWheelMesh(const CarData& car, float side)
{
    MeshBuilder mesh;
    const Quat upright = Euler(0, 0, -90 * side); // the outline's height points outwards
    const float half = car.tyre.width / 2, rim = car.tyre.rimRadius;

    mesh.smoothSides = 32;
    mesh.colour = rubber;
    mesh.At({}, upright).Lathe(TyreOutline(car.tyre), 35);

    mesh.Part(1);
    mesh.colour = car.rim.colour;
    const Vec2 well[] = {{rim + 0.004f, half * 0.84f}, {rim + 0.004f, half * 0.93f}, {rim - 0.008f, half * 0.93f},
                         {rim - 0.014f, half * 0.80f}, {rim - 0.030f, half * 0.55f}, {rim - 0.030f, -half * 0.8f}};
    mesh.Lathe(std::span(well).first(4), 35);
    mesh.colour = mesh.colour * Colour{0.55f, 0.55f, 0.56f, 1};
    mesh.Lathe(std::span(well).last(3), 35);
    mesh.colour = car.rim.colour;
    for (int i = 0; i < car.rim.spokes; ++i) {
        const float angle = 360.f * float(i) / float(car.rim.spokes);
        if (car.rim.split <= 0) AddSpoke(mesh, car, upright, angle, 0);
        else
            for (float lean : {-car.rim.split, car.rim.split}) AddSpoke(mesh, car, upright, angle, lean);
    }
    const float hub = half * 0.66f - car.rim.dish;
    const Vec2 cap[] = {{0.072f, hub - 0.05f},
                        {0.066f, hub - 0.008f},
                        {0.040f, hub + 0.004f},
                        {0.034f, hub - 0.004f},
                        {0, hub - 0.004f}};
    mesh.At({}, upright).Lathe(cap, 30);
    mesh.colour = hubBlack;
    const Vec2 back[] = {
        {0, -half * 0.5f}, {rim - 0.03f, -half * 0.5f}, {rim - 0.03f, -half * 0.45f}, {0, -half * 0.45f}};
    mesh.Lathe(back, 30);
    mesh.colour = discMetal;
    const float disc = std::min(rim - 0.045f, 0.175f);
    const Vec2 brake[] = {{disc, -0.02f}, {disc, 0}, {0.09f, 0}, {0.085f, 0.02f}, {0, 0.02f}};
    mesh.Lathe(brake, 30);
    return mesh.Build("Wheel");
}
