#include "traffic_ai/police/TARV_TrafficRaycastHelper.h"
#include "engine/core/Log.h"
#include "game/missions/TARV_MarkerManager.h"
#include "traffic_ai/traffic/NIVO_CarController.h"

static void Warn(std::string_view text) { LogWarning("TARV Traffic Raycast Helper: " + std::string(text)); }

int TARV_TrafficRaycastHelper::FindMarkerLayer()
{
    const Ref<TARV_MarkerManager> manager = TARV_MarkerManager::Instance();
    if (!manager) Warn("TARV_MarkerManager.Instance is null.");
    else if (manager->allMultiplayerMissionMarkers.empty()) Warn("allMultiplayerMissionMarkers list is empty.");
    else {
        for (const Ref<TARV_Marker_MultiplayerMission>& marker : manager->allMultiplayerMissionMarkers)
            if (marker) return marker->node->layer;
        Warn("All markers in the list are null.");
    }
    return -1;
}

void TARV_TrafficRaycastHelper::Initialize()
{
    if (initialized || (markerLayer = FindMarkerLayer()) < 0) return;
    NIVO_CarController::OnTrafficSpawned.Add<&TARV_TrafficRaycastHelper::OnTrafficSpawned>();
    initialized = true;
}

void TARV_TrafficRaycastHelper::Cleanup()
{
    if (initialized) NIVO_CarController::OnTrafficSpawned.Remove<&TARV_TrafficRaycastHelper::OnTrafficSpawned>();
    initialized = false;
    markerLayer = -1;
}

void TARV_TrafficRaycastHelper::OnTrafficSpawned(Ref<NIVO_CarController> car)
{
    if (!car) return Warn("Spawned traffic vehicle is null.");
    car->raycastLayermask &= ~LayerBit(markerLayer);
}
