#pragma once
#include "vehicle/core/VOKA_GenericComponent.h"

// Marks the template that new lamps are made from, see VOKA_Settings::lightBox. It does nothing in the game.
class VOKA_LightBox : public VOKA_GenericComponent {
public:
    FIELDS(VOKA_GenericComponent)
};
