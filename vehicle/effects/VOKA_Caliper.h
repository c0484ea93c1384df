#pragma once
#include "engine/math/Vec.h"
#include "vehicle/core/VOKA_GenericComponent.h"

class VOKA_WheelCollider;

// Keeps a brake caliper at its wheel: it travels and steers with it, but doesn't spin.
class VOKA_Caliper : public VOKA_GenericComponent {
public:
    Ref<VOKA_WheelCollider> wheelCollider;

    // State
    Ref<Node> newPivot; // carries the caliper, on the physics wheel
    Quat defLocalRotation;

    void Created() override;
    void AfterFrame() override;

    FIELDS(VOKA_GenericComponent, wheelCollider)
};
