#pragma once
#include "vehicle/core/VOKA_Component.h"

// Smoke and flames of one pipe.
class VOKA_Exhaust : public VOKA_Component {
public:
    bool playBackfireSound = true;

    // State
    bool popping = false; // flames in this frame

    FIELDS(VOKA_Component, playBackfireSound)
};
