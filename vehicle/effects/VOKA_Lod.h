#pragma once
#include "vehicle/core/VOKA_Component.h"

// Switches modules of far vehicles off.
class VOKA_Lod : public VOKA_Component {
public:
    static constexpr int executionOrder = 10;

    FIELDS(VOKA_Component)
};
