#include "traffic_ai/NIVO_SceneManager.h"
#include "traffic_ai/NIVO_CarController.h"
#include "traffic_ai/NIVO_DontSpawnAround.h"
#include "traffic_ai/NIVO_Lane.h"
#include "traffic_ai/NIVO_TrafficSpawner.h"

template<class T> static std::vector<Ref<T>> Without(const std::vector<Ref<T>>& list, Ref<T> left)
{
    std::vector<Ref<T>> others;
    others.reserve(list.size() + 1);
    for (Ref<T> one : list)
        if (one && one != left) others.push_back(one);
    return others;
}

template<class T> static std::vector<Ref<T>> With(const std::vector<Ref<T>>& list, Ref<T> added)
{
    std::vector<Ref<T>> all = Without(list, added);
    all.push_back(added);
    return all;
}

void NIVO_SceneManager::UpdateEverything()
{
    allLanes = All<NIVO_Lane>();
    allWaypoints = All<NIVO_Waypoint>();
    dontSpawnArounds = All<NIVO_DontSpawnAround>();
    std::erase_if(dontSpawnArounds, [](Ref<NIVO_DontSpawnAround> zone) { return !zone->IsActiveAndEnabled(); });
    for (Ref<NIVO_Lane> lane : allLanes) lane->UpdateLane();
}

void NIVO_SceneManager::Created() { UpdateEverything(); }

void NIVO_SceneManager::Enabled()
{
    NIVO_CarController::OnTrafficSpawned.Add<&NIVO_SceneManager::OnVehicleEnabled>(this);
    NIVO_CarController::OnTrafficDeSpawned.Add<&NIVO_SceneManager::OnVehicleDisabled>(this);
    NIVO_TrafficSpawner::OnSpawnerSpawned.Add<&NIVO_SceneManager::OnSpawner>(this);
    NIVO_DontSpawnAround::OnDontSpawnAroundSpawned.Add<&NIVO_SceneManager::OnZoneEnabled>(this);
    NIVO_DontSpawnAround::OnDontSpawnAroundDisabled.Add<&NIVO_SceneManager::OnZoneDisabled>(this);
}

void NIVO_SceneManager::Disabled()
{
    NIVO_CarController::OnTrafficSpawned.Remove<&NIVO_SceneManager::OnVehicleEnabled>(this);
    NIVO_CarController::OnTrafficDeSpawned.Remove<&NIVO_SceneManager::OnVehicleDisabled>(this);
    NIVO_TrafficSpawner::OnSpawnerSpawned.Remove<&NIVO_SceneManager::OnSpawner>(this);
    NIVO_DontSpawnAround::OnDontSpawnAroundSpawned.Remove<&NIVO_SceneManager::OnZoneEnabled>(this);
    NIVO_DontSpawnAround::OnDontSpawnAroundDisabled.Remove<&NIVO_SceneManager::OnZoneDisabled>(this);
}

void NIVO_SceneManager::OnVehicleEnabled(Ref<NIVO_CarController> car)
{
    if (std::find(allVehicles.begin(), allVehicles.end(), car) == allVehicles.end()) allVehicles = With(allVehicles, car);
}

void NIVO_SceneManager::OnVehicleDisabled(Ref<NIVO_CarController> car) { allVehicles = Without(allVehicles, car); }

void NIVO_SceneManager::OnSpawner(Ref<NIVO_TrafficSpawner> started)
{
    if (started == spawner) return;
    if (spawner) Destroy(spawner->node);
    spawner = started;
}

void NIVO_SceneManager::OnZoneEnabled(Ref<NIVO_DontSpawnAround> zone) { dontSpawnArounds = With(dontSpawnArounds, zone); }
void NIVO_SceneManager::OnZoneDisabled(Ref<NIVO_DontSpawnAround> zone)
{
    dontSpawnArounds = Without(dontSpawnArounds, zone);
}
