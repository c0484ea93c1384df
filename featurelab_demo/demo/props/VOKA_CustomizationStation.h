#pragma once
#include "vehicle/core/VOKA_GenericComponent.h"

// Opens the HUD's customization panel when a vehicle that can be customized drives in.
class VOKA_CustomizationStation : public VOKA_GenericComponent {
public:
    void TriggerEntered(Ref<Collider> other) override;

    FIELDS(VOKA_GenericComponent)
};
