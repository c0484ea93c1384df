#pragma once
// What touches between two bodies, or a body and a static collider: one manifold for each pair of their colliders.
// Takes the place of Bullet's own way through compound shapes, which loses the impulses of resting contacts.
// Internal to this folder.
#include <BulletCollision/CollisionDispatch/btCollisionDispatcher.h>

void UseBodyPairs(btCollisionDispatcher&);
