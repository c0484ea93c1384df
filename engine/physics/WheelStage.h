#pragma once
// Which wheels make up which vehicle. Each vehicle's wheels are solved together, between damping and Bullet's step.
#include "engine/core/Object.h"
#include "engine/physics/VehicleStep.h"
#include <vector>

class Body;
class PhysicsWheel;

struct Vehicle {
    Ref<Body> body;
    std::vector<PhysicsWheel*> wheels; // switched-off ones too: where one is lost, the corner drops
    Vec3 lastVelocity;                 // at the end of the last step
    bool stepped = false;              // in the last step
};

class WheelStage {
public:
    void Add(PhysicsWheel&);    // from Created to Destroyed
    void Remove(PhysicsWheel&);
    void Run(float step);
    void StepEnded();

private:
    bool Regrouped() const;
    void Group();

    std::vector<PhysicsWheel*> wheels;
    std::vector<Vehicle> vehicles;
    bool changed = false;       // wheels came or went
    VehicleStep::Memory memory; // for one vehicle after the other
};

