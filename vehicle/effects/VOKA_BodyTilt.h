#pragma once
#include "vehicle/core/VOKA_Component.h"

// Leans the visible body in bends.
class VOKA_BodyTilt : public VOKA_Component {
public:
    static constexpr int executionOrder = 10;

    FIELDS(VOKA_Component)
};
