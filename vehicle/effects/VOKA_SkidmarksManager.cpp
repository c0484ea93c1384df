#include "vehicle/effects/VOKA_SkidmarksManager.h"
#include "engine/physics/SurfaceMaterial.h"
#include "vehicle/core/VOKA_GroundMaterials.h"
#include "vehicle/effects/VOKA_Skidmarks.h"

void VOKA_SkidmarksManager::Created()
{
    const Ref<VOKA_GroundMaterials> grounds = VOKAGroundMaterials();
    if (!grounds) return;
    skidmarks.resize(grounds->frictions.size());
    skidmarksIndexes.assign(grounds->frictions.size(), -1);
    for (size_t i = 0; i < skidmarks.size(); ++i) {
        const auto& ground = grounds->frictions[i];
        if (!ground.skidmark) continue;
        skidmarks[i] = Instantiate(ground.skidmark, {}, {}, {});
        Node& marks = *skidmarks[i]->node;
        marks.name += "_" + (ground.groundMaterial ? ground.groundMaterial->name : std::string());
        marks.SetParent(node);
    }
}

int VOKA_SkidmarksManager::AddSkidMark(Vec3 position, Vec3 normal, float intensity, float width, int lastIndex,
                                       int groundIndex)
{
    if (groundIndex < 0 || groundIndex >= int(skidmarks.size()) || !skidmarks[size_t(groundIndex)]) return -1;
    return skidmarksIndexes[size_t(groundIndex)] =
               skidmarks[size_t(groundIndex)]->AddSkidMark(position, normal, intensity, width, lastIndex);
}

void VOKA_SkidmarksManager::CleanSkidmarks()
{
    for (const Ref<VOKA_Skidmarks>& marks : skidmarks)
        if (marks) marks->Clean();
}

void VOKA_SkidmarksManager::CleanSkidmarks(int index)
{
    if (index >= 0 && index < int(skidmarks.size()) && skidmarks[size_t(index)]) skidmarks[size_t(index)]->Clean();
}
