#include "content/places/town/RoadWear.h"
#include "content/places/town/TownMesh.h"

#include <array>
#include <utility>

namespace {
constexpr Vec3 lift{0, 0.01f, 0};

Colour Darker(Colour colour, float share) { return {colour.r * share, colour.g * share, colour.b * share, 1}; }

void AddManhole(MeshBuilder& mesh, Vec3 at)
{
    const int sides = std::exchange(mesh.smoothSides, 12);
    const auto disc = [&](float outer, float inner, float shade) {
        const Vec2 outline[] = {{outer, 0}, {inner, 0}};
        mesh.colour = Darker(palette::asphalt, shade);
        mesh.At(at + lift).Lathe(outline);
    };
    disc(0.38f, 0.31f, 0.55f);
    disc(0.31f, 0, 0.78f);
    mesh.At({}).smoothSides = sides;
}

// Along `way`, its middle at `at`. `picture`: the part of the road's picture that it shows.
void AddPatch(MeshBuilder& mesh, Vec3 at, Vec3 way, Vec2 size, float shade, Area picture)
{
    const Vec3 ahead = way * (size.y / 2), right = Cross(Vec3::Up(), way) * (size.x / 2), middle = at + lift;
    mesh.colour = Darker(palette::asphalt, shade);
    mesh.Card(middle - ahead - right, middle + ahead - right, middle + ahead + right, middle - ahead + right, picture);
}
} // namespace

void AddRoadWear(MeshBuilder& mesh, const StreetMap::Road& road, float from, float to, Dice& dice)
{
    constexpr float markings = 8; // m at each end
    from = std::max(from, road.line.front().way + markings), to = std::min(to, road.line.back().way - markings);
    if (to - from < 8) return;
    const bool inTown = road.plan->pavement > 0;
    const auto place = [&](float offset) {
        const StreetMap::Station s = road.On(dice.Range(from + 4, to - 4));
        return std::pair{s.at + s.right * offset, s.Forward()};
    };
    const auto lane = [&] {
        const int number = dice.Range(0, road.plan->lanes);
        return (dice.Chance(0.5f) ? 1.f : -1.f) * (float(number) + 0.5f) * road.plan->laneWidth;
    };
    if (dice.Chance(0.5f)) { // the wheels' tracks run on over it
        const float offset = lane(), width = road.plan->laneWidth;
        const auto [at, way] = place(offset);
        const Vec2 size{dice.Range(0.9f, 2.5f), dice.Range(1.6f, inTown ? 7.f : 3.f)};
        AddPatch(mesh, at, way, size, dice.Range(0.88f, 0.95f),
                 {(offset - size.x / 2) / width, 0, size.x / width, size.y / width / 2});
    }
    if (!inTown) return;
    if (dice.Chance(0.6f)) AddManhole(mesh, place(lane()).first);
    for (const float side : {-1.f, 1.f}) {
        const auto [at, way] = place(side * (road.half - 0.22f));
        AddPatch(mesh, at, way, {0.34f, 0.5f}, 0.42f, {0, 0, 0.1f, 0.07f});
    }
}

void AddJunctionWear(MeshBuilder& mesh, const StreetMap::Junction& junction, Dice& dice)
{
    const Vec3 way = junction.arms.front().way, flat = Normalized(Vec3{way.x, 0, way.z}),
               right = Cross(Vec3::Up(), flat);
    const float aside = dice.Range(1.f, 2.5f), ahead = dice.Range(-2.f, 2.f);
    AddManhole(mesh, junction.at + flat * ahead + right * aside);
    const Vec2 trench{0.8f, dice.Range(5.f, 8.f)};
    AddPatch(mesh, junction.at - right * dice.Range(1.2f, 3.f), flat, trench, 0.93f, {0, 0, trench.x, trench.y});
}
