#include "vehicle/effects/VOKA_LightConeMath.h"
#include "engine/math/Numbers.h"
#include "engine/render/Mesh.h"
#include <algorithm>
#include <cmath>
#include <vector>

void VOKA_LightConeMath::BuildCone(Mesh& mesh, float length, float startRadius, float endRadius, int radialSegments,
                                   int lengthSegments, float falloff)
{
    const uint32_t around = uint32_t(std::max(3, radialSegments)), along = uint32_t(std::max(1, lengthSegments));
    length = std::max(length, 0.f);
    const float start = std::max(startRadius, 0.f), end = std::max(endRadius, 0.f);
    std::vector<Vec3> places, normals;
    std::vector<Colour> colours;
    std::vector<uint32_t> triangles;
    for (uint32_t ring = 0; ring <= along; ++ring) {
        const float t = float(ring) / float(along), radius = LerpFree(start, end, t);
        const float alpha = std::pow(1 - t, std::max(falloff, 0.01f));
        for (uint32_t i = 0; i < around; ++i) {
            const float angle = 2 * pi * float(i) / float(around), x = std::cos(angle), y = std::sin(angle);
            const float steep = length > 0 ? length : 1;
            places.push_back({radius * x, radius * y, length * t});
            normals.push_back(Normalized(Vec3{steep * x, steep * y, start - end}));
            colours.push_back({1, 1, 1, alpha});
        }
    }
    for (uint32_t ring = 0; ring < along; ++ring)
        for (uint32_t i = 0; i < around; ++i) {
            const uint32_t next = (i + 1) % around, here = around * ring, there = here + around;
            for (uint32_t corner : {i + here, next + here, i + there, next + here, next + there, i + there})
                triangles.push_back(corner);
        }
    mesh.Clear();
    mesh.SetVertices(places), mesh.SetNormals(normals), mesh.SetColours(colours), mesh.SetIndices(triangles);
    mesh.UpdateBounds();
}

void VOKA_LightConeMath::BuildPool(Mesh& mesh, float width, float length, int gridSegments, float falloff)
{
    const uint32_t cells = uint32_t(std::max(2, gridSegments)), row = cells + 1;
    std::vector<Vec3> places;
    std::vector<Colour> colours;
    std::vector<uint32_t> triangles;
    for (uint32_t r = 0; r < row; ++r)
        for (uint32_t c = 0; c < row; ++c) {
            const float u = float(r) / float(cells) - 0.5f, v = float(c) / float(cells) - 0.5f;
            const float middle = Clamp01(1 - std::sqrt(4 * u * u + 4 * v * v));
            places.push_back({width * v, 0, length * u});
            colours.push_back({1, 1, 1, std::pow(middle, std::max(falloff, 0.01f))});
        }
    for (uint32_t r = 0; r < cells; ++r)
        for (uint32_t c = 0; c < cells; ++c) {
            const uint32_t k = r * row + c;
            for (uint32_t corner : {k, k + row, k + 1, k + 1, k + row, k + row + 1}) triangles.push_back(corner);
        }
    mesh.Clear();
    mesh.SetVertices(places), mesh.SetNormals(std::vector<Vec3>(places.size(), Vec3::Up()));
    mesh.SetColours(colours), mesh.SetIndices(triangles);
    mesh.UpdateBounds();
}

float VOKA_LightConeMath::DistanceFade01(float distance, float fadeStart, float cullDistance)
{
    if (distance >= cullDistance) return 0;
    if (distance <= fadeStart || fadeStart >= cullDistance) return 1;
    return Clamp01(1 - (distance - fadeStart) / (cullDistance - fadeStart));
}

float VOKA_LightConeMath::FrontFade01(float facing, float frontFade)
{
    return 1 + (Clamp01(frontFade) - 1) * Clamp01(facing);
}

float VOKA_LightConeMath::CutoffDistance(std::span<float> distances, int cap)
{
    if (distances.empty()) return infinity;
    if (cap < 1) return -infinity;
    if (cap >= int(distances.size())) return infinity;
    const auto last = distances.begin() + (cap - 1);
    std::nth_element(distances.begin(), last, distances.end());
    return *last;
}
