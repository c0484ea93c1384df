#include "content/places/town/TownMap.h"
#include "content/places/town/StreetMap.h"
#include "content/screens/Minimap.h"
#include "engine/render/MeshBuilder.h"

namespace {
constexpr Colour street{0.58f, 0.61f, 0.67f, 1}, pavement{0.27f, 0.29f, 0.33f, 1};
enum Layer { ground, pavements, streets }; // m, one above the other

Colour Look(TownPlan::Use use)
{
    switch (use) {
    case TownPlan::Use::Square: return {0.36f, 0.33f, 0.28f, 1};
    case TownPlan::Use::Park: return {0.16f, 0.33f, 0.2f, 1};
    case TownPlan::Use::Yard: return {0.3f, 0.26f, 0.22f, 1};
    default: return {0.19f, 0.21f, 0.25f, 1};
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

    MeshBuilder mesh;
};
} // namespace

void BuildTownMap(const StreetMap& map, Ref<Node> town)
{
    FlatMap flat;
    for (const StreetMap::Block& block : map.blocks)
        if (!block.Open()) flat.AddBlock(block);
    for (const StreetMap::Road& road : map.roads) flat.AddRoad(road);
    for (const StreetMap::Junction& junction : map.junctions) flat.AddJunction(junction);
    AddMapShape("Map", town, flat.mesh, "TARV_Map");
}
