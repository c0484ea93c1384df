#include "engine/physics/Physics.h"
#include "engine/core/Allocations.h"
#include "engine/core/Log.h"
#include "engine/physics/BodyCore.h"
#include "engine/physics/PhysicsWorld.h"

void SyncTransforms()
{
    const Allocations::Pause pause;
    PhysicsWorld::Get().TakeOver(PhysicsWorld::Get().fields.resting);
}

void CollectBodies(std::vector<Ref<Body>>& list)
{
    list.clear();
    for (BodyCore* body : PhysicsWorld::Get().bodies) list.push_back(&body->owner);
}

Vec3 WorldGravity() { return FromBullet(PhysicsWorld::Get().bullet.getGravity()); }

void SetWorldGravity(Vec3 gravity)
{
    if (!IsFinite(gravity)) return Notice("SetWorldGravity: refused a value that is not finite");
    PhysicsWorld& world = PhysicsWorld::Get();
    world.bullet.setGravity(ToBullet(gravity));
    for (BodyCore* body : world.bodies) {
        body->UpdateGravity();
        body->Wake();
    }
}

int SolverIterations() { return PhysicsWorld::Get().bullet.getSolverInfo().m_numIterations; }
