#pragma once
#include "vehicle/core/VOKA_Singleton.h"
#include <string>

// Freezes the game and lets the player take pictures of the vehicle.
class VOKA_PhotoMode : public VOKA_Singleton<VOKA_PhotoMode> {
public:
    enum class PhotoCameraMode { Orbit, FreeCam, AutoOrbit };

    static inline bool IsActive = false;

    void EnterPhotoMode() {}
    void ExitPhotoMode() {}
    std::string CapturePhoto() { return {}; }
    void SetCameraMode(PhotoCameraMode mode) {}
    void CyclePhotoCameraMode() {}
    void SetFieldOfView(float fov) {}

    FIELDS(VOKA_GenericComponent)
};
