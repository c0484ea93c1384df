#include "traffic_ai/driver/VOKA_AIBrakeZonesContainer.h"
#include "engine/core/Node.h"
#include "engine/physics/Collider.h"

void VOKA_AIBrakeZonesContainer::GetAllBrakeZones()
{
    brakeZones.clear();
    node->EachInTree<VOKA_AIBrakeZone>(Which::All, [&](VOKA_AIBrakeZone& zone) { brakeZones.push_back(&zone); });
}

void VOKA_AIBrakeZonesContainer::Created()
{
    for (const Ref<VOKA_AIBrakeZone>& zone : brakeZones)
        if (zone) zone->node->layer = LayerNamed("Ignore Raycast");
}

void VOKA_AIBrakeZonesContainer::DrawForAuthors(AuthorDrawing& drawing)
{
    for (const Ref<VOKA_AIBrakeZone>& zone : brakeZones) {
        if (!zone || !zone->IsActiveAndEnabled()) continue;
        const Ref<BoxCollider> box = zone->node->Get<BoxCollider>();
        drawing.Box(*zone->node, box ? box->centre : Vec3{}, box ? box->size : Vec3::One(), {1, 0, 0, 0.25f});
    }
}
