#pragma once
#include "vehicle/core/VOKA_GenericComponent.h"

class BoxCollider;
class Collider;
class VOKA_AI;

// Holds AI drivers to a speed while they are inside the box beside it. Nobody else notices it.
class VOKA_AIBrakeZone : public VOKA_GenericComponent {
public:
    Ref<BoxCollider> trigger;
    float targetSpeed = 50; // km/h

    void Created() override;
    void TriggerStayed(Ref<Collider> other) override;
    void TriggerLeft(Ref<Collider> other) override;

    FIELDS(VOKA_GenericComponent, trigger, targetSpeed)
};
