#include "game/missions/TARV_MissionObjective_TrailblazerItem_MP.h"
#include "engine/audio/Clip.h"
#include "engine/core/Node.h"
#include "engine/math/Random.h"
#include "engine/physics/Body.h"
#include "engine/physics/Collider.h"
#include "game/core/TARV.h"
#include "game/core/TARV_Player.h"
#include "game/core/TARV_Settings.h"
#include "game/missions/DrivenIn.h"
#include "game/missions/TARV_MissionObjective_Trailblazer_MP.h"
#include "vehicle/effects/VOKA_AudioSource.h"

void TARV_MissionObjective_TrailblazerItem_MP::Created()
{
    const Ref<TARV_Settings> settings = TARV_Settings::Instance();
    if (settings && settings->enableAutoLayerManagement)
        TARV::EnsureLayer(node, settings->layerTARVTrailblazerObstacle, true);
}

void TARV_MissionObjective_TrailblazerItem_MP::Restart()
{
    if (!rigid) rigid = node->Get<Body>();
    if (!col) col = node->InTree<Collider>(Which::All);
    if (col) col->trigger = true;
    if (rigid) rigid->SetKinematic(true);
    collided = false;
}

void TARV_MissionObjective_TrailblazerItem_MP::TriggerEntered(Ref<Collider> other)
{
    if (collided) return;
    if (const Ref<TARV_Player> player = LocalPlayerOf(other)) Collide(player->node);
}

void TARV_MissionObjective_TrailblazerItem_MP::Collide(Ref<Node> playerTransform)
{
    collided = true;
    const auto mission = node->InParents<TARV_MissionObjective_Trailblazer_MP>();
    if (mission) mission->RegisterLocalPlayerHit();
    FlyAwayFrom(playerTransform->Position());
    if (addSeconds && mission) mission->AddLocalTime(seconds);
}

void TARV_MissionObjective_TrailblazerItem_MP::FlyAwayFrom(Vec3 position)
{
    if (collisionClip)
        VOKA_AudioSource::NewAudioSource(node, collisionClip->name, 0, 0, 1, collisionClip, false, true, true, 128);
    if (col) col->trigger = false;
    if (!rigid) return;
    rigid->SetKinematic(false);
    rigid->AddForce(Vec3::Up() * 3, Push::Impulse);
    rigid->AddForce(Normalized(node->Position() - position) * 2, Push::Impulse);
    rigid->AddTorque(Random::InUnitSphere() * 5, Push::Impulse);
}

int TARV_MissionObjective_TrailblazerItem_MP::GetObstacleIndex() const
{
    const auto mission = node->InParents<TARV_MissionObjective_Trailblazer_MP>();
    if (!mission) return -1;
    const auto& all = mission->obstacles;
    const auto own = std::find_if(all.begin(), all.end(), [&](const auto& item) { return item.Pointer() == this; });
    return own == all.end() ? -1 : int(own - all.begin());
}
