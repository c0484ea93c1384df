#include "game/missions/TARV_MissionObjective_Race_Finisher_MP.h"
#include "engine/core/NumberText.h"
#include "engine/net/Client.h"
#include "engine/physics/Collider.h"
#include "game/core/TARV.h"
#include "game/core/TARV_GameplayManager.h"
#include "game/core/TARV_Player.h"
#include "game/core/TARV_Settings.h"
#include "game/missions/DrivenIn.h"
#include "game/missions/TARV_MissionObjective_Race_MP.h"
#include "game/missions/TARV_MissionObjective_Race_Vehicle_MP.h"
#include "game/missions/TARV_RacePositioner.h"
#include "vehicle/replay/VOKA_ReplayDirector.h"

void TARV_MissionObjective_Race_Finisher_MP::Created()
{
    const Ref<TARV_Settings> settings = TARV_Settings::Instance();
    if (settings && settings->enableAutoLayerManagement) TARV::EnsureLayer(node, settings->layerTARVCheckpoint, true);
    raceMission = node->InParents<TARV_MissionObjective_Race_MP>();
    if (raceMission) return;
    TARV::DebugLogError("TARV_MissionObjective_Race_Finisher_MP: Could not find TARV_MissionObjective_Race_MP in "
                        "parent! This finisher will not work properly.");
    SetEnabled(false);
}

void TARV_MissionObjective_Race_Finisher_MP::TriggerEntered(Ref<Collider> other)
{
    if (!other || VOKA_ReplayDirector::IsActive) return;
    if (const Ref<TARV_Player> player = LocalPlayerOf(other)) return PlayerCrossed(*player);
    const auto racer = other->node->InParents<TARV_MissionObjective_Race_Vehicle_MP>();
    if (!racer || racer->finished) return; // its other colliders
    if (raceMission) {
        raceMission->AIRacerFinished(racer);
        return TARV::DebugLog("AI racer " + racer->node->name + " crossed finish line.");
    }
    racer->Finished();
    TARV::DebugLogWarning(
        "AI racer finished but raceMission reference is null - finish state not synced in multiplayer.");
}

void TARV_MissionObjective_Race_Finisher_MP::PlayerCrossed(TARV_Player& player)
{
    if (!raceMission)
        return TARV::DebugLogError("Race finisher triggered but raceMission is not configured. Please assign the "
                                   "raceMission in the inspector.");
    const Ref<TARV_RacePositioner> progress = player.node->Get<TARV_RacePositioner>();
    if ((progress ? progress->LapShare() : 0) < lapShare) return;
    if (!TARV::IsMultiplayer()) return raceMission->PlayerFinished(0, 0);
    const double now = Net().ServerTime();
    TARV::DebugLog("Local player crossed finish line at time " + Text(now));
    raceMission->PlayerFinished(Net().Local().number, now); // publishes it, and keeps the first collider's time
}

bool TARV_MissionObjective_Race_Finisher_MP::IsReachedBy(const Node& car) const
{
    constexpr float nose = 2; // m ahead of the car's middle
    const Ref<BoxCollider> zone = node->Get<BoxCollider>();
    if (!zone) return false;
    const Vec3 place = node->PointToLocal(car.Position()) - zone->centre, half = zone->size * 0.5f;
    return std::fabs(place.x) <= half.x && std::fabs(place.y) <= half.y + nose && std::fabs(place.z) <= half.z + nose;
}

bool TARV_MissionObjective_Race_Finisher_MP::CheckIfPlayerCanWinTheRace()
{
    if (!raceMission) {
        TARV::DebugLogError("raceMission variable of the " + node->name +
                            " is not selected. Race finisher check will be ignored. Please select the raceMission in "
                            "the inspector.");
        return true;
    }
    const auto beaten = [](const ATARV_Vehicle& racer, const std::string& how) {
        TARV::DebugLog("Player cannot win - AI racer " + racer.node->name + how);
        return false;
    };
    std::vector<Ref<ATARV_Vehicle>> racers = raceMission->racers();
    std::erase_if(racers, [](const auto& racer) { return !racer || !racer->node->ActiveInTree(); });
    for (const Ref<ATARV_Vehicle>& racer : racers)
        if (racer->finished) return beaten(*racer, " finished first");

    const Ref<TARV_GameplayManager> gameplay = TARV_GameplayManager::Instance();
    if (!gameplay || !gameplay->player) return true;
    const Ref<TARV_RacePositioner> own = gameplay->player->node->Get<TARV_RacePositioner>();
    for (const Ref<ATARV_Vehicle>& racer : racers)
        if (const auto its = racer->node->Get<TARV_RacePositioner>();
            own && its && its->totalDistance > own->totalDistance)
            return beaten(*racer, Format(" has greater distance ({0} vs {1})", its->totalDistance, own->totalDistance));
    return true;
}

void TARV_MissionObjective_Race_Finisher_MP::DrawForAuthors(AuthorDrawing& drawing)
{
    if (const Ref<BoxCollider> box = node->Get<BoxCollider>())
        drawing.Box(*node, box->centre, box->size, {0, 1, 0, 0.5f});
}
