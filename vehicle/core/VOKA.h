#pragma once
#include "vehicle/core/VOKA_Gearbox.h"
#include "vehicle/core/VOKA_Settings.h"
#include "vehicle/input_camera_hud/camera/VOKA_PhotoMode.h"
#include "vehicle/replay/VOKA_Recorder.h"
#include "vehicle/replay/VOKA_ReplayStartResult.h"
#include <string>
#include <string_view>
#include <vector>

class VOKA_CarController;
class VOKA_ReplayClip;

// Front door of the vehicle package. A missing vehicle or module is a warning, never a failure; a missing service of
// the scene is created.
struct VOKA {
    using Vehicle = Ref<VOKA_CarController>;

    static Vehicle SpawnVOK(Vehicle vehiclePrefab, Vec3 position, Quat rotation, bool registerAsPlayerVehicle,
                            bool isControllable, bool isEngineRunning);
    static void RegisterPlayerVehicle(Vehicle vehicle);
    static void RegisterPlayerVehicle(Vehicle vehicle, bool isControllable);
    static void RegisterPlayerVehicle(Vehicle vehicle, bool isControllable, bool engineState);
    static void DeRegisterPlayerVehicle();

    static void SetControl(Vehicle vehicle, bool isControllable);
    static void SetExternalControl(Vehicle vehicle, bool isExternal);
    static void SetEngine(Vehicle vehicle, bool engineState); // at once, without the starter
    static void SetMobileController(VOKA_Settings::MobileController mobileController);
    static void SetAutomaticGear(Vehicle vehicle, bool state);
    static void SetAutomaticGear(Vehicle vehicle, VOKA_Gearbox::TransmissionType transmissionType);
    static void SetHillStartAssist(Vehicle vehicle, bool state);
    static void SetCruiseControl(Vehicle vehicle, bool state);
    static void SetCruiseControl(Vehicle vehicle, bool state, float targetSpeed); // km/h

    static void ChangeCamera();
    static void Transport(Vec3 position, Quat rotation); // the player's vehicle, if there is one
    static void Transport(Vehicle vehicle, Vec3 position, Quat rotation, bool resetVelocity = true);
    static void Repair(Vehicle carController);
    static void Repair(); // the player's vehicle
    static bool IsRepaired(Vehicle carController);
    static void CleanSkidmarks();
    static void CleanSkidmarks(int index);

    // Behaviour presets, for all vehicles
    static void SetBehavior(int behaviorIndex);
    static void SetBehavior(std::string_view behaviorName); // ignoring case
    static void ClearBehavior();
    static int GetBehaviorIndexByName(std::string_view behaviorName); // -1 none
    static const VOKA_Settings::BehaviorType* GetBehaviorByName(std::string_view behaviorName);

    static VOKA_ReplayStartResult StartReplay();
    static void StopReplay();
    static bool IsReplayActive();
    static bool ResumeFromReplay();
    static bool CanResumeReplay();
    static bool SaveReplayClip(std::string_view name);
    static VOKA_ReplayStartResult PlayReplayClip(const VOKA_ReplayClip& clip);
    static std::vector<std::string> ListReplayClips(); // paths, newest first

    // The older recorder, one for each vehicle
    static void StartStopRecord(Vehicle vehicle);
    static void StartStopReplay(Vehicle vehicle);
    static void StartStopReplay(Vehicle vehicle, const VOKA_Recorder::RecordedClip& recordedClip);
    static void StopRecordReplay(Vehicle vehicle);

    static void EnterPhotoMode();
    static void ExitPhotoMode();
    static std::string CapturePhoto(); // path of the picture
    static void SetPhotoCameraMode(VOKA_PhotoMode::PhotoCameraMode mode);
    static void CyclePhotoCameraMode();
    static void SetPhotoFieldOfView(float fieldOfView); // degrees

    static bool TriggerCrashCam(); // as if the player's vehicle had hit something in front of it
    static void CancelCrashCam();
    static bool IsCrashCamActive();

    static bool SetAudioOutputBus(Ref<MixerGroup> hostGroup); // sends all vehicle sounds through the host's group
    static void ClearAudioOutputBus();

    // False with a warning when there is no vehicle, or it lacks the module.
    static bool Require(Vehicle vehicle, std::string_view caller);
    static bool Require(bool componentExists, std::string_view componentName, Vehicle vehicle, std::string_view caller);
};
