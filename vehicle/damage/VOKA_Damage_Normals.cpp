// Normals of dented meshes: authored ones where the surface has not moved, recalculated ones in the dent.
#include "engine/math/Rotation.h"
#include "engine/render/Mesh.h"
#include "vehicle/damage/VOKA_Damage.h"
#include <algorithm>
#include <numeric>
#include <tuple>
#include <unordered_map>

static constexpr float SEAM_NORMAL_AGREEMENT = 0.999f; // least cosine between normals that look like one

VOKA_Damage::SeamGroups VOKA_Damage::BuildSeamNormalGroups(const std::vector<Vec3>& verts,
                                                           const std::vector<Vec3>& normals)
{
    if (verts.size() != normals.size()) return {};
    std::vector<int> order(verts.size());
    std::iota(order.begin(), order.end(), 0);
    const auto place = [&](int i) { return std::tie(verts[i].x, verts[i].y, verts[i].z); };
    std::sort(order.begin(), order.end(),
              [&](int a, int b) { return place(a) != place(b) ? place(a) < place(b) : a < b; });

    SeamGroups groups;
    for (size_t first = 0, end = 0; first < order.size(); first = end) {
        while (end < order.size() && place(order[end]) == place(order[first])) ++end;
        if (end - first < 2) continue;
        const size_t firstCluster = groups.size();
        for (size_t k = first; k < end; ++k) {
            const int vertex = order[k];
            const auto cluster = std::find_if(groups.begin() + firstCluster, groups.end(), [&](const auto& group) {
                return Dot(normals[group.front()], normals[vertex]) >= SEAM_NORMAL_AGREEMENT;
            });
            if (cluster != groups.end()) cluster->push_back(vertex);
            else groups.push_back({vertex});
        }
        groups.erase(std::remove_if(groups.begin() + firstCluster, groups.end(),
                                    [](const auto& group) { return group.size() < 2; }),
                     groups.end());
    }
    return groups;
}

// All vehicles of one kind share them: they are searched for once for each authored mesh.
void VOKA_Damage::BuildAllSeamNormalGroups()
{
    static std::unordered_map<uint64_t, std::shared_ptr<const SeamGroups>> known;
    seamNormalGroups.assign(meshFilters.size(), nullptr);
    const size_t count = std::min({meshFilters.size(), originalMeshData.size(), authoredNormals.size()});
    for (size_t i = 0; i < count; ++i) {
        std::shared_ptr<const SeamGroups>& groups = known[sourceMeshes[i]];
        if (!groups)
            groups = std::make_shared<const SeamGroups>(
                BuildSeamNormalGroups(originalMeshData[i].meshVerts, authoredNormals[i]));
        seamNormalGroups[i] = groups;
    }
}

static void WeldSeams(std::vector<Vec3>& normals, const VOKA_Damage::SeamGroups& groups)
{
    for (const std::vector<int>& group : groups) {
        Vec3 sum;
        for (const int i : group) sum += normals[i];
        if (LengthSquared(sum) < 1e-12f) continue;
        sum = Normalized(sum);
        for (const int i : group) normals[i] = sum;
    }
}

void VOKA_Damage::RecalculateMeshNormals(Mesh& mesh, int meshIndex)
{
    mesh.UpdateNormals();
    const size_t index = size_t(meshIndex);
    if (!preserveAuthoredNormals || meshIndex < 0 || index >= authoredNormals.size() ||
        index >= originalMeshData.size() || index >= damagedMeshData.size())
        return;
    const std::vector<Vec3>&authored = authoredNormals[index], &original = originalMeshData[index].meshVerts,
          &damaged = damagedMeshData[index].meshVerts;
    normalBuffer.assign(mesh.Normals().begin(), mesh.Normals().end());
    const size_t count = normalBuffer.size();
    if (authored.size() != count || original.size() != count || damaged.size() != count) return;

    if (weldSeamNormals) {
        if (seamNormalGroups.size() != meshFilters.size()) BuildAllSeamNormalGroups();
        if (const auto& groups = seamNormalGroups[index]) WeldSeams(normalBuffer, *groups);
    }
    const float range = std::max(normalDeformBlendRange, 0.0001f);
    for (size_t k = 0; k < count; ++k) {
        const float moved = LengthSquared(damaged[k] - original[k]);
        if (moved <= 1e-10f) normalBuffer[k] = authored[k];
        else if (moved < range * range)
            normalBuffer[k] = Normalized(Slerp(authored[k], normalBuffer[k], std::sqrt(moved) / range));
    }
    mesh.SetNormals(normalBuffer);
}
