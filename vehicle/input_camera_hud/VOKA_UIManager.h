#pragma once
#include "vehicle/core/VOKA_GenericComponent.h"

// The vehicle HUD.
class VOKA_UIManager : public VOKA_GenericComponent {
public:
    FIELDS(VOKA_GenericComponent)
};
