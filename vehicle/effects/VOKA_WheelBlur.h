#pragma once
#include "vehicle/core/VOKA_Component.h"

// Blurred discs on fast wheels.
class VOKA_WheelBlur : public VOKA_Component {
public:
    FIELDS(VOKA_Component)
};
