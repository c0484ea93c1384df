#pragma once
// How one vehicle's wheels find what they stand on: a ray for each among the colliders around the vehicle.
#include "engine/physics/ColliderRay.h"

class Node;
class PhysicsWheel;
class btRigidBody;

class GroundSearch {
public:
    void LookAround(const Body& vehicle, const btVector3& low, const btVector3& high); // once a step
    bool Under(const PhysicsWheel&, ColliderRay&) const;                               // from above the wheel downward

private:
    bool MayCarry(const PhysicsWheel&, const Collider&) const;

    const Node* vehicle = nullptr;
    bool solid = true; // it touches other bodies
    const btRigidBody* rigid = nullptr;
    std::vector<ColliderCore*> near;
};
