#include "game/core/FallenVehicles.h"
#include "engine/math/Rotation.h"
#include "game/multiplayer/VOKA_RealtimeSync.h"
#include "vehicle/core/VOKA.h"
#include "vehicle/core/VOKA_CarController.h"
#include "vehicle/core/VOKA_SceneManager.h"
#include "vehicle/replay/VOKA_ReplayDirector.h"

#include <algorithm>

void FallenVehicles::Started() { Every<&FallenVehicles::Look>(0.5f, 0.5f); }

FallenVehicles::Way& FallenVehicles::WayOf(Ref<VOKA_CarController> vehicle)
{
    const auto known = std::ranges::find(ways, vehicle, &Way::vehicle);
    if (known != ways.end()) return *known;
    std::erase_if(ways, [](const Way& way) { return !way.vehicle; });
    const Vec3 place = vehicle->node->Position();
    const Quat heading = Heading(vehicle->node->Rotation());
    return ways.emplace_back(Way{vehicle, place, place, heading, heading});
}

void FallenVehicles::Look()
{
    constexpr float apart = 15, drop = 0.5f; // m
    if (VOKA_ReplayDirector::IsActive) return;
    for (const Ref<VOKA_CarController>& vehicle : VOKA_SceneManager::Instance()->allVehicles) {
        const Ref<VOKA_RealtimeSync> sync = vehicle->node->Get<VOKA_RealtimeSync>();
        if (sync && !sync->IsMine()) continue;
        Way& way = WayOf(vehicle);
        const Vec3 place = vehicle->node->Position();
        if (place.y < lowest) VOKA::Transport(vehicle, way.before + Vec3{0, drop, 0}, way.headingBefore);
        else if (vehicle->IsGrounded() && Distance(place, way.place) > apart) {
            way.before = way.place, way.headingBefore = way.heading;
            way.place = place, way.heading = Heading(vehicle->node->Rotation());
        }
    }
}
