#pragma once
#include "vehicle/core/VOKA_CarController.h"
#include "vehicle/core/VOKA_GenericComponent.h"

// The player's camera rig.
class VOKA_Camera : public VOKA_GenericComponent {
public:
    static constexpr int executionOrder = 5;

    struct CameraTarget {
        Ref<VOKA_CarController> playerVehicle;
    };
    CameraTarget cameraTarget;

    void SetTarget(Ref<VOKA_CarController> vehicle) { cameraTarget = {vehicle}; }
    void RemoveTarget() { cameraTarget = {}; }
    void ChangeCamera() {}
    void TriggerCollisionShake(float intensity) {} // 0..1

    FIELDS(VOKA_GenericComponent)
};
