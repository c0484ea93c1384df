#pragma once
// Our own narrow phase and passes around Bullet's solver. Each piece mends a fault of Bullet 3.24. To try a newer one,
// leave a piece out as said and run `./test physics`: the test that is named fails as long as the fault is there.
//
// BodyPair       What two bodies touch with. Bullet finds a few points a step and keeps the rest from before: a hit loses
//                part of its impulse, heaps sway. Out: no UseBodyPairs().
//                -> OneReportHoldsTheWholeHit, StacksComeToRestWhereTheyWereBuilt
//   Renew        New points go on with the old ones' impulses. -> StacksComeToRestWhereTheyWereBuilt
//   BoxContacts  Bullet clips hulls, and jumps between sides and edges. Out: HullsMeet for boxes, too.
//                -> StacksComeToRestWhereTheyWereBuilt, PileUpBetweenWalls
//   HullContacts Bullet's clipping leaves stray points far outside. Out: no box around them. -> PileUpBetweenWalls
//   RoundContacts, SurfaceContacts
//                Seams between triangles throw what rolls or slides over them. -> SeamsOfASurfaceThrowNobody
// BeforeSolver   Old penetration is thrown out at any speed -> WhatLiesInAWallComesOutSlowly; to the last 0.1 mm, which
//                keeps stacks awake (`unseen`) -> StacksComeToRestWhereTheyWereBuilt. Added torques are forgotten
//                (TakeTorquesIn) -> HoldABrakedCarAgainstAPush.
// FirstTouch     A hit begins before the gap is closed, with a part of the speed, and then goes the shortest way out, be it
//                upward. -> OneReportHoldsTheWholeHit, ARecordedCrashRepeatsStepByStep, ThePartInFrontTakesTheHit
// ContactMaterials
//                One material for a whole body; friction that depends on the direction; balls that never stop.
//                -> SlidingAndRollingEndAlikeInAllDirections
// ContactSolver  Friction starts from nothing in each step, one corner is always served last, and what is wedged under a car
//                explodes (`grip`). -> ARecordedCrashRepeatsStepByStep, StandOnWhatMovesAndOnWhatIsLoose,
//                PileUpBetweenWalls
// FastBodies     Small things fall through the road. -> WhatFallsFromARoofStaysOnTheGround
// ShapeRays, SphereCast, ShapeOverlap
//                TODO
class btCollisionDispatcher;
struct BodyCore;
struct PhysicsWorld;
struct btContactSolverInfo;

// Contacts between two bodies, or a body and a static collider, are found by this folder.
void UseBodyPairs(btCollisionDispatcher&);

// What Bullet's solver finds: which points push, from how deep, with what material and speed.
void PrepareSolver(PhysicsWorld&, const btContactSolverInfo&);

// Holds a small thing that falls or flies fast where it went into the road or a wall: in one step it would be past it.
void StopAtSurface(BodyCore&, float dt);
