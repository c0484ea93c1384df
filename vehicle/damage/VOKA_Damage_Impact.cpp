// What one impact does to the vehicle.
#include "engine/core/Clock.h"
#include "engine/core/Log.h"
#include "engine/physics/Contact.h"
#include "engine/physics/PhysicsWheel.h"
#include "engine/render/Model.h"
#include "vehicle/core/VOKA_CarController.h"
#include "vehicle/core/VOKA_Events.h"
#include "vehicle/core/VOKA_WheelCollider.h"
#include "vehicle/damage/VOKA_Damage.h"
#include "vehicle/damage/VOKA_DeformationSolver.h"
#include "vehicle/damage/VOKA_DetachablePart.h"
#include "vehicle/effects/VOKA_Lights.h"

void VOKA_Damage::OnCollision(const Contact& collision)
{
    if (!IsEnabled() || collision.points.empty() || !(damageFilter & collision.OtherLayer())) return;
    const ContactPoint& first = collision.points[0];
    ApplyImpact(first.point, first.normal, Length(collision.impulse), true, 0);
}

float VOKA_Damage::ImpactStrength(float rawImpulseMagnitude) const
{
    const float strength = rawImpulseMagnitude / 7500;
    return strength >= minimumCollisionImpulse ? std::min(strength, 10.f) : 0;
}

void VOKA_Damage::ApplyImpact(Vec3 worldPoint, Vec3 worldNormal, float rawImpulseMagnitude, bool bypassFilter,
                              int otherLayer)
{
    if (!IsEnabled() || (!bypassFilter && !(damageFilter & LayerBit(otherLayer)))) return;
    const float strength = ImpactStrength(rawImpulseMagnitude);
    if (!(strength > 0) || !IsFinite(worldPoint) || !IsFinite(worldNormal)) return;
    contactPointWorld = worldPoint;
    contactNormalWorld = worldNormal;

    VOKA_CarController* car = CarController().Pointer();
    const bool zoneChanged = trackZoneHealth && car && HurtZone(strength);
    const bool dents = meshDeformation && !meshFilters.empty();
    const bool pushes = wheelDamage && car && !car->AllWheelColliders().empty();
    const bool loosens = partDamage && !parts.empty();
    const bool darkens = lightDamage && car && car->Lights() && !car->Lights()->lights.empty();
    const bool touched = dents || pushes || loosens || darkens;
    if (!touched && !zoneChanged) return;

    PreemptRepair(); // first: it brings the old dents back, the new one comes on top
    if (initialized && car) {
        if (dents) DentMeshes(strength);
        if (pushes) PushWheels(strength);
        if (loosens) HurtParts(strength);
        if (darkens) HurtLamps(strength);
    }
    if (touched) {
        deformingNow = true;
        deformed = false;
    }
    repairNow = false;
    MarkDamaged();
}

static VOKA_DamageZone ZoneOf(Vec3 local)
{
    if (std::fabs(local.z) >= std::fabs(local.x)) return local.z >= 0 ? VOKA_DamageZone::Front : VOKA_DamageZone::Rear;
    return local.x >= 0 ? VOKA_DamageZone::Right : VOKA_DamageZone::Left;
}

bool VOKA_Damage::HurtZone(float strength)
{
    if (zoneHealth.size() < 4) zoneHealth.assign(4, 100);
    const VOKA_DamageZone zone = ZoneOf(CarController()->node->PointToLocal(contactPointWorld));
    float& health = zoneHealth[size_t(zone)];
    const float before = health;
    health = Clamp(before - strength * zoneDamageMultiplier, 0.f, 100.f);
    if (Nearly(before, health)) return false;
    VOKA_Events::Event_OnVOKAZoneDamaged(CarController(), zone, health / 100);
    return true;
}

// ---- dents ----

void VOKA_Damage::DentMeshes(float strength)
{
    if (originalMeshData.empty()) CaptureMeshes();
    if (SolverOwnsMeshes()) {
        CarController()->DeformationSolver()->TakeHit(contactPointWorld, contactNormalWorld,
                                                      deformationMultiplier * strength);
        return;
    }
    DentMeshesItself(strength);
}

void VOKA_Damage::FinishDent(Vec3 worldPoint, Vec3 worldNormal, float impulse)
{
    contactPointWorld = worldPoint;
    contactNormalWorld = worldNormal;
    DentMeshesItself(impulse / deformationMultiplier);
    for (size_t i = 0; i < meshWaits.size(); ++i)
        if (meshWaits[i]) WriteMesh(i);
}

void VOKA_Damage::DentMeshesItself(float strength)
{
    const Vec3 inwards = -Normalized(CarController()->node->PointToLocal(contactPointWorld));
    octrees.resize(meshFilters.size());
    for (size_t i = 0; i < std::min(meshFilters.size(), damagedMeshData.size()); ++i)
        if (meshFilters[i] && meshFilters[i]->mesh && meshFilters[i]->node->OwnActive()) DentMesh(i, inwards, strength);
}

Vec3 VOKA_Damage::NearestAuthored(size_t index, Vec3 point) const
{
    if (index < octrees.size() && octrees[index]) return octrees[index]->FindNearestVertex(point);
    LogError("Invalid Octree or mesh index.", this);
    return {};
}

void VOKA_Damage::DentMesh(size_t index, Vec3 legacyDirection, float strength)
{
    const Model& model = *meshFilters[index];
    const Vec3 point = model.node->PointToLocal(contactPointWorld);
    const float reach = deformationRadius * deformationRadius;
    const std::vector<Vec3>& authored = originalMeshData[index].meshVerts;

    std::unique_ptr<VOKA_Octree>& octree = octrees[index];
    if (!octree) {
        octree = std::make_unique<VOKA_Octree>(model);
        for (const Vec3 vertex : authored) octree->Insert(vertex);
    }
    if (LengthSquared(NearestAuthored(index, point) - point) > reach) return;

    const Vec3 direction = deformationDirectionMode == DeformationDirectionMode::Corrected
                               ? model.node->DirectionToLocal(contactNormalWorld)
                               : legacyDirection;
    const Vec3 deepest = direction * (strength * (deformationMultiplier / 10));
    std::vector<Vec3>& dented = damagedMeshData[index].meshVerts;
    for (size_t k = 0; k < dented.size(); ++k) {
        Vec3& vertex = dented[k];
        const float distance = LengthSquared(vertex - point);
        if (distance > reach) continue;
        vertex += deepest * (1 - Clamp01(std::sqrt(distance) / deformationRadius));
        if (maximumDamage > 0) vertex = authored[k] + ClampLength(vertex - authored[k], maximumDamage);
    }
    meshWaits[index] = true;
}

// ---- wheels, parts, lamps ----

// Far hits count half as much as near ones.
static float Weight(float distanceSquared, float radius)
{
    return 1 - 0.5f * std::min(1.f, distanceSquared / (radius * radius));
}

void VOKA_Damage::PushWheels(float strength)
{
    const Node& root = *CarController()->node;
    const Vec3 outwards = Normalized(contactPointWorld - root.Position());
    if (originalWheelData.empty()) CaptureWheels();
    for (size_t i = 0; i < std::min(wheels.size(), damagedWheelData.size()); ++i) {
        const Ref<VOKA_WheelCollider>& wheel = wheels[i];
        if (!wheel || !wheel->node->OwnActive() || !wheel->WheelCollider()) continue;
        const float distance =
            LengthSquared(wheel->WheelCollider()->ClosestPoint(contactPointWorld) - contactPointWorld);
        if (distance >= wheelDamageRadius * wheelDamageRadius) continue;

        const float push = wheelDamageMultiplier * strength / 30 * Weight(distance, wheelDamageRadius);
        Vec3& place = damagedWheelData[i].wheelPosition;
        place = root.PointToLocal(root.PointToWorld(place) - outwards * push);
        const bool tooFar = maximumDamage > 0 && GetWheelDamageOffset(int(i)) > maximumDamage;
        if (tooFar && wheelDetachment && Clock::time - _spawnTime > spawnDetachGrace) DetachWheel(wheel);
    }
}

void VOKA_Damage::DetachWheel(Ref<VOKA_WheelCollider> wheel)
{
    if (!CarController() || !initialized || !wheel || !wheel->IsEnabled()) return;
    if (wheel->WheelCollider() && !wheel->WheelCollider()->IsEnabled()) return; // it is off already
    wheel->DetachWheel();
    VOKA_Events::Event_OnVOKAWheelDetached(CarController(), wheel);
}

void VOKA_Damage::HurtParts(float strength)
{
    for (const Ref<VOKA_DetachablePart>& part : parts) {
        if (!part || !part->node->OwnActive()) continue;
        const Collider* collider = part->partColliders.empty() ? nullptr : part->partColliders[0].Pointer();
        const Vec3 nearest = collider ? collider->ClosestPoint(contactPointWorld) : part->node->Position();
        const float distance = LengthSquared(nearest - contactPointWorld);
        if (distance <= partDamageRadius * partDamageRadius)
            part->OnCollision(partDamageMultiplier * strength * Weight(distance, partDamageRadius));
    }
}

void VOKA_Damage::HurtLamps(float strength)
{
    for (const Ref<VOKA_Light>& lamp : lights) {
        if (!lamp || !lamp->node->OwnActive()) continue;
        const float distance = LengthSquared(lamp->node->Position() - contactPointWorld);
        if (distance < lightDamageRadius * lightDamageRadius)
            lamp->OnCollision(lightDamageMultiplier * strength * Weight(distance, lightDamageRadius));
    }
}
