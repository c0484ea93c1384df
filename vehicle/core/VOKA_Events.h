#pragma once
#include "engine/core/Event.h"
#include "engine/core/Object.h"
#include "engine/math/Vec.h"
#include <string_view>

struct Contact;
class VOKA_Camera;
class VOKA_CarController;
class VOKA_DetachablePart;
class VOKA_Light;
class VOKA_UIManager;
class VOKA_WheelCollider;
enum class VOKA_DamageZone; // Front, Rear, Left, Right

// What vehicles, cameras, HUD, damage, addons and the replay announce, without knowing who listens.
// Listeners add themselves when enabled and remove themselves when disabled:
//     VOKA_Events::OnVOKARepaired.Add<&VOKA_Audio::OnRepaired>(this);
struct VOKA_Events {
    using Vehicle = Ref<VOKA_CarController>;

    // A vehicle is enabled, disabled; the AI pair is for vehicles whose addon registry holds an AI driver.
    static inline Event<Vehicle> OnVOKASpawned, OnVOKADestroyed, OnVOKAAISpawned, OnVOKAAIDestroyed;

    static inline Event<Vehicle, const Contact&> OnVOKACollision;      // each step of a contact, the first one included
    static inline Event<Vehicle, const Contact&> OnVOKACollisionEnter; // its first step, before OnVOKACollision
    static inline Event<Vehicle, float> OnVOKAImpact;                  // N·s; strong hits, limited in number

    static inline Event<> OnVOKAReplayStarted, OnVOKAReplayEnded, OnVOKAReplayResumed;

    static inline Event<Ref<VOKA_Camera>> OnVOKACameraSpawned;
    static inline Event<Ref<VOKA_UIManager>> OnVOKAUISpawned, OnVOKAUIDestroyed;
    static inline Event<std::string_view> OnVOKAUIInformer; // a short text for the player

    static inline Event<> OnBehaviorChanged;                // the preset for all vehicles
    static inline Event<> OnVehicleChanged;                 // the player's vehicle
    static inline Event<Vehicle> OnVehicleChangedToVehicle; // right after it; none when it was removed

    static inline Event<Vehicle> OnVOKARepaired, OnVOKADamaged, OnVOKAFuelEmpty, OnVOKANosEmpty, OnVOKACaughtFire;
    static inline Event<Vehicle, VOKA_DamageZone, float> OnVOKAZoneDamaged; // health 0..1
    static inline Event<Vehicle, Ref<VOKA_DetachablePart>> OnVOKAPartDetached;
    static inline Event<Vehicle, Ref<VOKA_WheelCollider>> OnVOKAWheelDetached;
    static inline Event<Vehicle, Ref<VOKA_Light>> OnVOKALightBroken;

    static inline Event<Vehicle, Vec3> OnVOKACrashCamStarted; // world position of the impact
    static inline Event<Vehicle> OnVOKACrashCamEnded;

    static void Event_OnVOKASpawned(Vehicle voka) { OnVOKASpawned.Raise(voka); }
    static void Event_OnVOKADestroyed(Vehicle voka) { OnVOKADestroyed.Raise(voka); }
    static void Event_OnVOKAAISpawned(Vehicle AI) { OnVOKAAISpawned.Raise(AI); }
    static void Event_OnVOKAAIDestroyed(Vehicle AI) { OnVOKAAIDestroyed.Raise(AI); }
    static void Event_OnVOKACollision(Vehicle voka, const Contact& collision)
    {
        OnVOKACollision.Raise(voka, collision);
    }
    static void Event_OnVOKACollisionEnter(Vehicle voka, const Contact& collision)
    {
        OnVOKACollisionEnter.Raise(voka, collision);
    }
    static void Event_OnVOKAImpact(Vehicle voka, float impulse) { OnVOKAImpact.Raise(voka, impulse); }
    static void Event_OnVOKAReplayStarted() { OnVOKAReplayStarted.Raise(); }
    static void Event_OnVOKAReplayEnded() { OnVOKAReplayEnded.Raise(); }
    static void Event_OnVOKAReplayResumed() { OnVOKAReplayResumed.Raise(); }
    static void Event_OnVOKACameraSpawned(Ref<VOKA_Camera> cam) { OnVOKACameraSpawned.Raise(cam); }
    static void Event_OnVOKAUISpawned(Ref<VOKA_UIManager> UI) { OnVOKAUISpawned.Raise(UI); }
    static void Event_OnVOKAUIDestroyed(Ref<VOKA_UIManager> UI) { OnVOKAUIDestroyed.Raise(UI); }
    static void Event_OnVOKAUIInformer(std::string_view info) { OnVOKAUIInformer.Raise(info); }
    static void Event_OnBehaviorChanged() { OnBehaviorChanged.Raise(); }
    static void Event_OnVehicleChanged() { OnVehicleChanged.Raise(); }
    static void Event_OnVehicleChangedToVehicle(Vehicle carController)
    {
        OnVehicleChangedToVehicle.Raise(carController);
    }
    static void Event_OnVOKARepaired(Vehicle voka) { OnVOKARepaired.Raise(voka); }
    static void Event_OnVOKADamaged(Vehicle voka) { OnVOKADamaged.Raise(voka); }
    static void Event_OnVOKAFuelEmpty(Vehicle voka) { OnVOKAFuelEmpty.Raise(voka); }
    static void Event_OnVOKANosEmpty(Vehicle voka) { OnVOKANosEmpty.Raise(voka); }
    static void Event_OnVOKACaughtFire(Vehicle voka) { OnVOKACaughtFire.Raise(voka); }
    static void Event_OnVOKAZoneDamaged(Vehicle voka, VOKA_DamageZone zone, float health01)
    {
        OnVOKAZoneDamaged.Raise(voka, zone, health01);
    }
    static void Event_OnVOKAPartDetached(Vehicle voka, Ref<VOKA_DetachablePart> part)
    {
        OnVOKAPartDetached.Raise(voka, part);
    }
    static void Event_OnVOKAWheelDetached(Vehicle voka, Ref<VOKA_WheelCollider> wheel)
    {
        OnVOKAWheelDetached.Raise(voka, wheel);
    }
    static void Event_OnVOKALightBroken(Vehicle voka, Ref<VOKA_Light> light) { OnVOKALightBroken.Raise(voka, light); }
    static void Event_OnVOKACrashCamStarted(Vehicle voka, Vec3 impactPoint)
    {
        OnVOKACrashCamStarted.Raise(voka, impactPoint);
    }
    static void Event_OnVOKACrashCamEnded(Vehicle voka) { OnVOKACrashCamEnded.Raise(voka); }
};
