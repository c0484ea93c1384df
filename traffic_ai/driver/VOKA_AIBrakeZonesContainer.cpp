#include "traffic_ai/driver/VOKA_AIBrakeZonesContainer.h"
#include "engine/core/Node.h"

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
