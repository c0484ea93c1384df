#pragma once
#include "vehicle/core/VOKA_Component.h"

// Bends the body's meshes as soft bodies.
class VOKA_DeformationSolver : public VOKA_Component {
public:
    static constexpr int executionOrder = 10;

    FIELDS(VOKA_Component)
};
