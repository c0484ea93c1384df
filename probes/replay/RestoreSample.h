#pragma once
#include "probes/replay/ReplayGates.h"

// The live car before a replay against the same car in the first physics step after it, before any module has run.
class RestoreSample : public ReplayGates {
public:
    using ReplayGates::ReplayGates;

    struct Motion {
        Vec3 position;
        Quat rotation;
        Vec3 velocity, angularVelocity;
        int gear = 0;
    };
    struct Settings { // that a replay takes over
        ZoneHealth zones;
        bool kinematic = false, overridePlayerInputs = false;
        LayerMask damageFilter = 0;
        float timeScale = 1;

        bool operator==(const Settings&) const = default;
    };

    Motion before, restored;
    Settings settingsBefore;
    bool restoreSampled = false;
    Vec3 apiRoundTripPosition; // what the body makes of the exact pose: tells its own rounding from a bad restore
    Quat apiRoundTripRotation;

    void Remember(); // just before the replay starts
    Routine Take();  // right after it has stopped; leaves the car at the remembered pose
    void Cancel() { restoreSampleRequested = false; }

    Settings SettingsNow() const;
    float PositionError() const { return Distance(restored.position, before.position); }
    float RotationError() const { return LargestDifference(restored.rotation, before.rotation); }
    float VelocityError() const { return Distance(restored.velocity, before.velocity); }
    float AngularError() const { return Distance(restored.angularVelocity, before.angularVelocity); }
    bool IsRestored() const;

    static constexpr float positionLimit = 0.00001f, rotationLimit = 0.000001f, velocityLimit = 0.0001f;

    void PhysicsStep() override;

private:
    Motion MotionNow() const;

    bool restoreSampleRequested = false;
};
