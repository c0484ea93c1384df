#pragma once
#include "engine/math/Vec.h"
#include "probes/vehicle/AcceptanceProbe.h"
#include "vehicle/input_camera_hud/camera/VOKA_Camera.h"

// Checks that a collision never leaves the player's camera away from where its mode puts it.
class VOKA_CameraModeProbe : public AcceptanceProbe {
public:
    struct CaseResult {
        std::string cameraMode;
        bool collisionEffects = false;
        Vec3 expectedBase, settledPivotLocalPos;     // m, in the rig's frame
        float settledError = 0, postShakeError = -1; // m; -1: not shaken
        bool pass = false;
        std::string note;

        FIELDS(void, cameraMode, collisionEffects, expectedBase, settledPivotLocalPos, settledError, postShakeError,
               pass, note)
    };
    struct ProbeReport {
        std::string vehicleName;
        std::vector<CaseResult> cases;
        bool allPass = true;

        FIELDS(void, vehicleName, cases, allPass)
    };

    float settleSeconds = 2, shakeDecaySeconds = 4; // s, real time
    float positionTolerance = 0.25f;                // m

    FIELDS(AcceptanceProbe, settleSeconds, shakeDecaySeconds, positionTolerance)

protected:
    Routine RunAllRoutine() override;

private:
    Routine RunCase(VOKA_Camera::CameraMode mode, bool effects, CaseResult& result);
    Vec3 Base(VOKA_Camera::CameraMode mode) const;
    float Error(VOKA_Camera::CameraMode mode) const; // m between the pivot and its mode's place

    Ref<VOKA_Camera> cam;
};
