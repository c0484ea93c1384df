#pragma once
#include "vehicle/core/VOKA_GenericComponent.h"

// Makes the package's sounds follow the game's time scale.
class VOKA_AudioTimeScale : public VOKA_GenericComponent {
public:
    FIELDS(VOKA_GenericComponent)
};
