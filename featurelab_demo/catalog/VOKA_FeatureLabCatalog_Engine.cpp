#include "featurelab_demo/catalog/AvailabilityReasons.h"
#include "featurelab_demo/catalog/FeatureAccess.h"
#include "featurelab_demo/catalog/VOKA_FeatureLabCatalog.h"
#include "vehicle/core/VOKA_Engine.h"

using namespace featureaccess;

namespace {
Ref<VOKA_Engine> Engine(Context c) { return c.V()->Engine(); }

void SetRedline(Context c, float rpm)
{
    Engine(c)->maxEngineRPM = rpm;
    Engine(c)->CheckAndCreateNMCurve();
    if (Engine(c)->autoCalculateDifferentialRatio) Engine(c)->UpdateMaximumSpeed();
}

void SetIdle(Context c, float rpm)
{
    Engine(c)->minEngineRPM = rpm;
    Engine(c)->CheckAndCreateNMCurve();
}

void SetAutoGearing(Context c, bool on)
{
    Engine(c)->autoCalculateDifferentialRatio = on;
    if (on) Engine(c)->UpdateMaximumSpeed();
}

bool GearsItself(Context c) { return Engine(c) && Engine(c)->autoCalculateDifferentialRatio; }
} // namespace

void VOKA_FeatureLabCatalog::BuildEngine(Entries& entries)
{
    entries.push_back(S("engine-max-torque", Category::Engine, "Max Torque",
                        "Peak pulling power of the engine in newton-meters. Higher = harder acceleration; lower makes "
                        "the car feel tame.",
                        Get<Engine, &VOKA_Engine::maximumTorqueAsNM>, Set<Engine, &VOKA_Engine::maximumTorqueAsNM>,
                        "Nm", "0.##", 50, 1000, Has<Engine>,
                        "Engine is a lazy property on VOKA_MainComponent that returns null when the vehicle has no "
                        "VOKA_Engine child.",
                        "Any VOKA vehicle (all have an engine)."));
    entries.push_back(S("engine-max-rpm", Category::Engine, "Max Engine RPM",
                        "The engine's redline. Higher lets each gear stretch further before the limiter kicks in and "
                        "reshapes the power band toward the top end.",
                        Get<Engine, &VOKA_Engine::maxEngineRPM>, SetRedline, "RPM", "0.##", 5000, 10000, Has<Engine>,
                        ReasonNeedsEngine, "Any VOKA vehicle."));
    entries.push_back(S("engine-min-rpm", Category::Engine, "Min Engine RPM (Idle)",
                        "Idle speed of the engine. Higher keeps the engine spinning faster at rest and fattens "
                        "low-end response; lower gives a lazier idle.",
                        Get<Engine, &VOKA_Engine::minEngineRPM>, SetIdle, "RPM", "0.##", 400, 1500, Has<Engine>,
                        ReasonNeedsEngine, "Any VOKA vehicle."));
    entries.push_back(T("engine-rev-limiter", Category::Engine, "Rev Limiter",
                        "Cuts fuel just below the redline to protect the engine — the classic stutter at max revs. "
                        "Off removes the stutter and lets revs pin at the ceiling.",
                        Get<Engine, &VOKA_Engine::engineRevLimiter>, Set<Engine, &VOKA_Engine::engineRevLimiter>,
                        Has<Engine>, ReasonNeedsEngine, "Any VOKA vehicle."));
    entries.push_back(T("engine-launch-control", Category::Engine, "Launch Control",
                        "Holds engine revs at a launch-friendly RPM while you stand on the throttle at a standstill, "
                        "for consistent hard launches. Arms automatically.",
                        Get<Engine, &VOKA_Engine::launchControlEnabled>,
                        Set<Engine, &VOKA_Engine::launchControlEnabled>, Has<Engine>, ReasonNeedsEngine, ""));
    entries.push_back(R("engine-launch-armed-lamp", Category::Engine, "Launch ARMED",
                        "Lights while launch control is holding the revs for a launch. Stand still and hold the "
                        "throttle to arm it — it engages on its own.",
                        Show<Engine, &VOKA_Engine::launchControlActive>, Has<Engine>, ReasonNeedsEngine, ""));
    entries.push_back(S("engine-friction", Category::Engine, "Engine Friction",
                        "How much internal drag the engine has. Higher makes revs fall faster when you lift off the "
                        "throttle; lower keeps the engine spinning freely.",
                        Get<Engine, &VOKA_Engine::engineFriction>, Set<Engine, &VOKA_Engine::engineFriction>, "",
                        "0.##", 0, 1, Has<Engine>, ReasonNeedsEngine, ""));
    entries.push_back(S("engine-inertia", Category::Engine, "Engine Inertia",
                        "How heavy the engine's spinning parts feel. Lower = revs jump instantly with the pedal; "
                        "higher = slow, truck-like rev buildup.",
                        Get<Engine, &VOKA_Engine::engineInertia>, Set<Engine, &VOKA_Engine::engineInertia>, "", "0.##",
                        0.01f, 1, Has<Engine>, ReasonNeedsEngine, ""));
    entries.push_back(T("engine-auto-diff-ratio", Category::Engine, "Auto Gearing (Top Speed Match)",
                        "Automatically re-gears the car so its top speed matches the Max Speed slider. Off lets you "
                        "hand-tune gearing; Max Speed then becomes a label.",
                        Get<Engine, &VOKA_Engine::autoCalculateDifferentialRatio>, SetAutoGearing, Has<Engine>,
                        ReasonNeedsEngine, "Any VOKA vehicle."));
    entries.push_back(S("engine-max-speed", Category::Engine, "Max Speed",
                        "Target top speed in km/h. The car re-gears itself on the fly to top out at this value. Only "
                        "active while Auto Gearing is on.",
                        Get<Engine, &VOKA_Engine::maximumSpeed>, Set<Engine, &VOKA_Engine::maximumSpeed>, "km/h",
                        "0.##", 80, 400, GearsItself,
                        "With autoCalculateDifferentialRatio off the field does nothing at run time: the engine's "
                        "check of each frame skips it, so the slider is greyed out instead of pretending. The engine "
                        "itself may also be missing.",
                        ""));
    entries.push_back(R("engine-rev-cut-lamp", Category::Engine, "Rev Cut",
                        "Lights whenever fuel is being cut — by the rev limiter at redline, by launch control holding "
                        "revs, or by a speed limiter.",
                        Show<Engine, &VOKA_Engine::cutFuel>, Has<Engine>, ReasonNeedsEngine, ""));
}
