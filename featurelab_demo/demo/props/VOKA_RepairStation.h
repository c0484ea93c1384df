#pragma once
#include "vehicle/core/VOKA_GenericComponent.h"

// Repairs every vehicle that drives in.
class VOKA_RepairStation : public VOKA_GenericComponent {
public:
    void TriggerEntered(Ref<Collider> other) override;

    FIELDS(VOKA_GenericComponent)
};
