#pragma once
// The physics world as a whole. The frame loop steps it; nobody else has to.
#include "engine/core/Object.h"
#include "engine/math/Vec.h"
#include <vector>

class Body;

void SyncTransforms();                       // poses written to nodes reach bodies, colliders and queries now
void CollectBodies(std::vector<Ref<Body>>&); // all in active nodes; refills the list, whose memory is kept

Vec3 WorldGravity(); // m/s²
void SetWorldGravity(Vec3);
int SolverIterations();
