#pragma once
#include "engine/physics/ColliderCore.h"

// Where two shapes meet: up to four corners of the area that they share.
struct ContactArea {
    btVector3 normal; // out of b, into a
    int axis = -1;    // which pair of sides or edges met: it is preferred in the next step
    int count = 0;
    struct Corner {
        btVector3 onB, normal;
        btScalar distance; // m, negative: penetration
    } corners[16];

    void Add(const btVector3& onB, btScalar distance)
    {
        if (count < 16) corners[count++] = {onB, normal, distance};
    }
    void SwapSides(); // it was found for b and a
    void KeepFour();  // those that span the largest area; they stand in order round its edge
};
