#pragma once
struct PhysicsWorld;
struct btContactSolverInfo;

// What Bullet's solver finds: which points push, from how deep, with what material and speed.
void PrepareSolver(PhysicsWorld&, const btContactSolverInfo&);

