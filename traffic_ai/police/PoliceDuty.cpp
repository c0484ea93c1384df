#include "traffic_ai/police/PoliceDuty.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Queries.h"
#include "game/core/TARV_GameplayManager.h"
#include "game/core/TARV_Player.h"
#include "traffic_ai/police/TARV_AI_Cop.h"
#include "vehicle/core/VOKA.h"
#include "vehicle/replay/VOKA_ReplayCapture.h"
#include "vehicle/replay/VOKA_ReplayDirector.h"

void PoliceDuty::Started()
{
    cop = node->Get<TARV_AI_Cop>();
    post = node->Position();
    facing = node->Rotation();
    Every<&PoliceDuty::ReturnToPost>(1, 1);
}

void PoliceDuty::Frame()
{
    if (cop && shownInPursuit) shownInPursuit->SetActive(cop->InPursue());
}

bool PoliceDuty::IsWatched(Vec3 place) const
{
    const Ref<TARV_GameplayManager> gameplay = TARV_GameplayManager::Instance();
    return gameplay && std::ranges::any_of(gameplay->allPlayers, [&](const Ref<TARV_Player>& player) {
               return player && Distance(player->node->Position(), place) < unseen;
           });
}

void PoliceDuty::ReturnToPost()
{
    constexpr float room = 3; // m around the post
    if (!cop || !cop->IsAlive() || cop->InPursue() || !cop->ShouldRunAI() || VOKA_ReplayDirector::IsActive) return;
    if (Distance(node->Position(), post) < room || IsWatched(node->Position()) || IsWatched(post)) return;
    Ref<Collider> found[32];
    const LayerMask cars = LayerBit(LayerNamed("VOKA_Vehicle")) | LayerBit(LayerNamed("NIVO_TrafficVehicle"));
    const int count = InSphere(post, room, found, cars, Triggers::Ignore);
    if (!std::all_of(found, found + count, [&](const Ref<Collider>& part) { return part->node->IsBelow(*node); }))
        return;
    if (const Ref<VOKA_ReplayDirector> replay = VOKA_ReplayDirector::Current; replay && replay->Capture())
        replay->Capture()->GoesOnElsewhere(cop->CarController()); // or the chase would be replayed without it
    VOKA::Transport(cop->CarController(), post, facing);
}
