#pragma once
// One vehicle's wheels in one step: the ground under each, then the solver, then its impulses into the bodies.
#include "engine/physics/GroundSearch.h"
#include "engine/physics/WheelSolver.h"

struct Vehicle;

class VehicleStep {
public:
    struct Footing { // what a wheel stands on
        PhysicsWheel* wheel = nullptr;
        btVector3 point;
        Collider* collider = nullptr;
        btRigidBody* body = nullptr; // none: static
        float sliding = 0;           // m/s, of the tyre over it
    };
    struct Memory { // kept from step to step, so that a step allocates nothing
        std::vector<btTransform> places; // of all wheels, on the vehicle
        std::vector<Vec2> beside;        // m, the same from the centre of mass
        std::vector<float> loads;        // N, at rest
        std::vector<SprungWheel> sprung; // those that are on
        std::vector<Footing> footings;   // of these
        GroundSearch ground;
    };

    VehicleStep(Vehicle&, btRigidBody&, Memory&, float step);
    void Run();

private:
    void ReadBody();
    void ShareLoads();
    void LookAround();
    static void AcceptSettings(PhysicsWheel&);
    void ReadWheel(SprungWheel&, Footing&, const btTransform&, bool roll);
    void FindGround(SprungWheel&, Footing&, const btTransform&);
    void Park(SprungWheel&, const Footing&, Vec3 sliding);
    void WriteWheel(const SprungWheel&, const Footing&);
    void PushGround(const SprungWheel&, const Footing&);

    Vehicle& vehicle;
    btRigidBody& rigid;
    Memory& memory;
    const float step;
    const btTransform frame; // of the vehicle's node
    SprungBody body;
};

