#pragma once
#include "probes/replay/SeveralCars.h"

// What is recorded for a part of the window only: a car waits out of sight while it is absent, a loose thing moves as
// it did, and a part that hangs on its car again is no longer one.
class ParkingAndPropGates : public SeveralCarsGates {
public:
    using SeveralCarsGates::SeveralCarsGates;

    Routine RunParkingTeleportGate();
    Routine RunPropPosingGate();
    Routine RunPropPurgeGate();

private:
    struct Parking;
    Routine VisitTheAbsence(Vehicle other, Parking& seen);

    struct Fall;
    Ref<Body> SetUpPillar();
    Routine ReplayTheFall(Ref<Body> pillar, Fall& seen);
};
