#pragma once
#include "engine/core/Node.h"
#include "vehicle/core/VOKA_GenericComponent.h"

struct PointerEvent;

// Turns slowly around what is on show, paused or not; the player may turn it by dragging.
class VOKA_ShowroomCamera : public VOKA_GenericComponent {
public:
    Ref<Node> target;
    float distance = 8; // m
    bool orbitingNow = true;
    float orbitSpeed = 5; // degrees a second
    bool smooth = true;
    float minY = 5, maxY = 35; // degrees
    float dragSpeed = 10;
    bool draggingNow = false;
    float orbitX = 0, orbitY = 0;

    void SetDrag(bool state) { draggingNow = state; }
    void ToggleAutoRotation(bool state) { orbitingNow = state; }
    void OnDrag(const PointerEvent& drag);
    static float ClampAngle(float angle, float min, float max);

    void Frame() override;
    void AfterFrame() override;

    FIELDS(VOKA_GenericComponent, target, distance, orbitingNow, orbitSpeed, smooth, minY, maxY, dragSpeed, orbitX,
           orbitY)
};

// Circles the vehicle on offer while the player chooses one. Sits on the player camera's object.
class VOKA_CameraCarSelection : public VOKA_GenericComponent {
public:
    Ref<Node> target;
    float distance = 5, speed = 25, angle = 10; // m, half degrees a second, degrees
    float x = 0, y = 0;                         // yaw and pitch now, degrees

    void Enabled() override;
    void AfterFrame() override;

    FIELDS(VOKA_GenericComponent, target, distance, speed, angle)
};
