#pragma once
#include "vehicle/core/VOKA_Component.h"

// Base of the customization managers. Assembly initializes them twice, through both interfaces.
class VOKA_UpgradeComponent : public VOKA_Component, public IVOKA_UpgradeComponent {
public:
    void Initialize(Ref<VOKA_CarController> carController) override { VOKA_Component::Initialize(carController); }

    FIELDS(VOKA_Component)
};
