#pragma once
#include "game/core/ATARV_Component.h"

// The garage's camera: circles the shown car.
class TARV_Camera_Orbit : public ATARV_Component {
public:
    Ref<Node> target;

    FIELDS(ATARV_Component, target)
};
