#pragma once
#include "vehicle/core/VOKA_Component.h"

// Smoke and dust under one wheel; sits on the template of a ground's particles.
class VOKA_WheelSlipParticles : public VOKA_Component {
public:
    FIELDS(VOKA_Component)
};
