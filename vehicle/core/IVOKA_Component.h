#pragma once
#include "engine/core/Object.h"

class VOKA_CarController;

// Every vehicle module: receives its controller when the vehicle is assembled.
class IVOKA_Component {
public:
    virtual ~IVOKA_Component() = default;
    virtual void Initialize(Ref<VOKA_CarController> carController) = 0;
};

// The customization managers, which receive it a second time through this interface.
class IVOKA_UpgradeComponent {
public:
    virtual ~IVOKA_UpgradeComponent() = default;
    virtual void Initialize(Ref<VOKA_CarController> carController) = 0;
};
