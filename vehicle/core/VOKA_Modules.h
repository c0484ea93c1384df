#pragma once
#include "vehicle/core/VOKA_Component.h"

// Its object holds a vehicle's modules, where they are not put directly below the root.
class VOKA_Modules : public VOKA_Component {
public:
    static constexpr const char* DefaultName = "VOKA_Modules";

    FIELDS(VOKA_Component)
};
