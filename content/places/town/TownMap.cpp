#include "content/places/town/TownMap.h"
#include "content/places/town/StreetMap.h"
#include "content/screens/Minimap.h"
#include "engine/core/Node.h"
#include "engine/physics/Collider.h"
#include "engine/render/MeshBuilder.h"

namespace {
constexpr Colour street{0.66f, 0.69f, 0.74f, 1}, pavement{0.25f, 0.27f, 0.31f, 1}, house{0.34f, 0.37f, 0.43f, 1};
enum Layer { ground, houses, pavements, streets }; // m, one above the other

Colour Look(TownPlan::Use use)
{
    switch (use) {
    case TownPlan::Use::Square: return {0.44f, 0.40f, 0.33f, 1};
    case TownPlan::Use::Park: return {0.17f, 0.38f, 0.22f, 1};
    case TownPlan::Use::Yard: return {0.33f, 0.29f, 0.25f, 1};
    case TownPlan::Use::Houses: return {0.17f, 0.25f, 0.20f, 1}; // green courtyards
    default: return {0.20f, 0.22f, 0.26f, 1};
    }
}

class FlatMap {
public:
    void Triangle(Vec3 a, Vec3 b, Vec3 c, Layer layer, Colour colour) // clockwise from above
    {
        const float y = float(layer) - 1;
        const Vec3 corners[] = {{a.x, y, a.z}, {b.x, y, b.z}, {c.x, y, c.z}};
        mesh.colour = colour;
        mesh.Triangles(corners);
    }
    void AddRoad(const StreetMap::Road& road)
    {
        for (size_t i = 0; i + 1 < road.line.size(); ++i) {
            const StreetMap::Station &a = road.line[i], &b = road.line[i + 1];
            const auto band = [&](float half, Layer layer, Colour colour) {
                Triangle(a.at - a.right * half, b.at - b.right * half, b.at + b.right * half, layer, colour);
                Triangle(a.at - a.right * half, b.at + b.right * half, a.at + a.right * half, layer, colour);
            };
            if (road.plan->pavement > 0) band(road.Outer(), pavements, pavement);
            band(road.half, streets, street);
        }
    }
    void AddJunction(const StreetMap::Junction& junction)
    {
        for (size_t n = 0; n < junction.corners.size(); ++n) {
            const StreetMap::Corner& corner = junction.corners[n];
            const std::vector<Vec3>& kerb = corner.kerb;
            for (size_t i = 0; i + 1 < kerb.size(); ++i) {
                Triangle(junction.at, kerb[i], kerb[i + 1], streets, street);
                Triangle(kerb[i], corner.inner, kerb[i + 1], pavements, pavement);
            }
            Triangle(kerb.front(), corner.outerFrom, corner.inner, pavements, pavement);
            Triangle(corner.inner, corner.outerTo, kerb.back(), pavements, pavement);
            const StreetMap::Corner& next = junction.corners[(n + 1) % junction.corners.size()];
            Triangle(junction.at, kerb.back(), next.kerb.front(), streets, street);
        }
    }
    void AddBlock(const StreetMap::Block& block)
    {
        const std::vector<Vec3> outline = block.Outline();
        for (size_t i = 0; i < outline.size(); ++i)
            Triangle(block.Centre(), outline[i], outline[(i + 1) % outline.size()], ground, Look(block.use));
    }
    void AddHouse(const BoxCollider& walls)
    {
        const auto corner = [&](float x, float z) {
            return walls.node->PointToWorld(walls.centre + Vec3{walls.size.x * x, 0, walls.size.z * z} * 0.5f);
        };
        const Vec3 a = corner(-1, -1), b = corner(-1, 1), c = corner(1, 1), d = corner(1, -1);
        Triangle(a, b, c, houses, house), Triangle(a, c, d, houses, house);
    }

    MeshBuilder mesh;
};
} // namespace

void BuildTownMap(const StreetMap& map, Ref<Node> town)
{
    FlatMap flat;
    for (const StreetMap::Block& block : map.blocks)
        if (!block.Open()) flat.AddBlock(block);
    town->ChildNamed("Houses")->EachInTree<BoxCollider>(Which::All, [&](BoxCollider& box) { flat.AddHouse(box); });
    for (const StreetMap::Road& road : map.roads) flat.AddRoad(road);
    for (const StreetMap::Junction& junction : map.junctions) flat.AddJunction(junction);
    AddMapShape("Map", town, flat.mesh, "TARV_Map");
}
