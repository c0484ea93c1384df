#pragma once
// Why a feature of the lab can be missing: the texts that several entries share.

inline constexpr char ReasonNoCamera[] = "No VOKA camera in the scene (VOKA_SceneManager.activePlayerCamera is null).";
inline constexpr char ReasonNeedsStability[] = "Requires the optional VOKA_Stability component.";
inline constexpr char ReasonNeedsEngine[] = "Engine sub-component may be missing (lazy null-returning property).";
inline constexpr char ReasonNoGearbox[] = "Vehicle has no gearbox component.";
inline constexpr char ReasonNeedsInput[] = "Requires the optional VOKA_Input component.";
inline constexpr char ReasonNoAudio[] = "VOKA_Audio is an optional child component; null on audio-less vehicles.";
inline constexpr char ReasonNoLights[] =
    "Lights manager is optional; null when the vehicle has no VOKA_Lights component.";
inline constexpr char ReasonNeedsLightCones[] = "Needs VOKA_LightCones on the vehicle.";
inline constexpr char ReasonNeedsSoftBody[] =
    "Needs Soft-Body Deformation on, and Mesh Deformation enabled on VOKA_Damage.";
inline constexpr char ReasonNeedsWheelCollider[] =
    "Needs at least one VOKA_WheelCollider with its physics wheel collider present.";
inline constexpr char ReasonNoDifferential[] = "Vehicle has no differential component.";
inline constexpr char ReasonInertiaOverrideOff[] = "Consumed only while overrideInertiaTensor is on.";
inline constexpr char ReasonNoExhausts[] =
    "Same exhaust-enumeration chain as the flames toggle; empty on exhaust-less vehicles.";
inline constexpr char ReasonNoDamage[] = "Vehicle has no VOKA_Damage component (optional add-on).";
inline constexpr char ReasonNoFuelTank[] = "Vehicle has no Fuel Tank add-on (VOKA_OtherAddons > VOKA_FuelTank).";
inline constexpr char ReasonNeedsZoneHealth[] = "Needs VOKA_Damage with Track Zone Health.";
inline constexpr char ReasonSoftBodyOff[] = "Turn Soft-Body Deformation on first.";
inline constexpr char ReasonNoReplayDirector[] =
    "The setting lives on the scene's VOKA_ReplayDirector instance; hidden without one.";
