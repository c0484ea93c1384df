#pragma once
#include "vehicle/core/VOKA_GenericComponent.h"

// What the on-screen driving controls say.
class VOKA_MobileInputs : public VOKA_GenericComponent {
public:
    float throttleInput = 0, brakeInput = 0, ebrakeInput = 0, nosInput = 0; // 0..1
    float steerInput = 0;                                                   // -1 left .. 1 right

    static Ref<VOKA_MobileInputs> Instance(); // found in the scene, never created; may be none

    FIELDS(VOKA_GenericComponent)
};
