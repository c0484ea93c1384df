#include "content/places/town/CoarseMesh.h"
#include "engine/core/Node.h"
#include "engine/math/Numbers.h"
#include "engine/render/Mesh.h"

#include <algorithm>

uint32_t CoarseMesh::PointFor(Vec3 place, Vec3 normal, Colour colour)
{
    const auto along = [&](float x) { return uint64_t(int64_t(std::floor(x / cell)) + 512) & 1023; };
    const uint64_t where = along(place.x) | along(place.y) << 10 | along(place.z) << 20;
    const uint32_t cube = cubeAt.try_emplace(where, uint32_t(cubes.size())).first->second;
    if (cube == cubes.size()) cubes.emplace_back();
    cubes[cube].sum += place, cubes[cube].count += 1;

    // Edges between colours and between sides stay sharp: there a place has several points.
    const uint64_t tone = uint64_t((colour.r + colour.g + colour.b) * 1.6f) << 1 | (colour.r > colour.b + 0.25f);
    const uint64_t facing = uint64_t((normal.x > 0.6f) - (normal.x < -0.6f) + 1);
    const uint32_t point = pointAt.try_emplace(where | tone << 30 | facing << 36, uint32_t(points.size())).first->second;
    if (point == points.size()) points.push_back({cube, {}});
    Point& p = points[point];
    p.normal += normal, p.colour = p.colour + colour, p.count += 1;
    return point;
}

void CoarseMesh::Add(const Mesh& mesh, int part, const Node& node, const Node& root, Colour factor)
{
    const std::span<const uint32_t> list = mesh.Indices(part);
    const auto point = [&](uint32_t i) {
        const Vec3 place = root.PointToLocal(node.PointToWorld(mesh.Vertices()[i]));
        const Vec3 normal = root.DirectionToLocal(node.DirectionToWorld(mesh.Normals()[i]));
        return PointFor(place, normal, mesh.Colours().empty() ? factor : mesh.Colours()[i] * factor);
    };
    for (size_t i = 0; i + 2 < list.size(); i += 3) {
        const uint32_t a = point(list[i]), b = point(list[i + 1]), c = point(list[i + 2]);
        uint64_t corners[] = {points[a].cube, points[b].cube, points[c].cube};
        std::sort(corners, corners + 3);
        if (corners[0] == corners[1] || corners[1] == corners[2]) continue;
        if (triangles.insert(corners[0] | corners[1] << 21 | corners[2] << 42).second) indices.insert(indices.end(), {a, b, c});
    }
}

Ref<Mesh> CoarseMesh::Build(std::string name)
{
    std::vector<Vec3> places, normals;
    std::vector<Colour> colours;
    for (const Point& p : points) {
        places.push_back(cubes[p.cube].sum / cubes[p.cube].count);
        normals.push_back(Normalized(p.normal));
        colours.push_back(p.colour * (1 / p.count));
    }
    const Ref<Mesh> mesh = Mesh::Create(std::move(name));
    mesh->SetVertices(places);
    mesh->SetNormals(normals);
    mesh->SetColours(colours);
    mesh->SetIndices(indices);
    mesh->UpdateBounds();
    return mesh;
}
