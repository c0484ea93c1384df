#pragma once
// Where two flat-sided shapes meet: up to four corners of the area that they share. Internal to this folder.
#include "engine/physics/PhysicsCore.h"

struct ContactArea {
    btVector3 normal;            // out of b, into a
    int axis = -1;               // which pair of sides or edges met: it is preferred in the next step
    int count = 0;
    struct Corner {
        btVector3 onB, normal;
        btScalar distance;       // m, negative: penetration
    } corners[16];

    void Add(const btVector3& onB, btScalar distance)
    {
        if (count < 16) corners[count++] = {onB, normal, distance};
    }
    void SwapSides();            // it was found for b and a
    void KeepFour();             // those that span the largest area; they stand in order round its edge
};

// Two boxes closer than `reach`; half: half their edges. `axis` is that of the step before, or -1.
bool BoxesMeet(const btTransform& a, const btVector3& halfA, const btTransform& b, const btVector3& halfB,
               btScalar reach, int axis, ContactArea&);
bool BoxesOverlap(const btTransform& a, const btVector3& halfA, const btTransform& b, const btVector3& halfB);

// Any two flat-sided shapes, boxes among them, that overlap. Slower.
bool HullsMeet(const ColliderCore& a, const btTransform& placeA, const ColliderCore& b, const btTransform& placeB,
               btScalar reach, ContactArea&);
// The corners alone, for a normal that is known.
void ClipHulls(const ColliderCore& a, const btTransform& placeA, const ColliderCore& b, const btTransform& placeB,
               btScalar reach, ContactArea&);
