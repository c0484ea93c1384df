#pragma once
#include "vehicle/core/VOKA_GenericComponent.h"

// A zone that holds vehicles back, the more the faster they are.
class VOKA_SpeedLimiter : public VOKA_GenericComponent {
public:
    float defaultDrag = -1; // 1/s, damping of the first vehicle, given back to all; -1: not yet taken

    void TriggerStayed(Ref<Collider> other) override;
    void TriggerLeft(Ref<Collider> other) override;

    FIELDS(VOKA_GenericComponent, defaultDrag)
};
