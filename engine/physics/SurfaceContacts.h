#pragma once
// Balls and capsules on triangle meshes. Internal to this folder.
#include "engine/physics/BoxContacts.h"

// One of the two is a surface, the other one round. Seams between triangles do not throw what rolls over them.
bool MeetsSurface(const ColliderCore& a, const btTransform& placeA, const ColliderCore& b, const btTransform& placeB, btScalar reach,
                  ContactArea&);
