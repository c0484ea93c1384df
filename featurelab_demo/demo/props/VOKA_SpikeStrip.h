#pragma once
#include "vehicle/core/VOKA_GenericComponent.h"

// Punctures each tyre whose wheel comes into its box. The box has to reach the body too: wheels raise no trigger.
class VOKA_SpikeStrip : public VOKA_GenericComponent {
public:
    Ref<Collider> col; // its own

    void Created() override;
    void TriggerStayed(Ref<Collider> other) override;

    FIELDS(VOKA_GenericComponent)
};
