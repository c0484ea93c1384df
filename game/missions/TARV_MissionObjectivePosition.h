#pragma once
#include "game/core/ATARV_Component.h"

// Where a mission puts the cars; children that carry it too are the places of several players.
class TARV_MissionObjectivePosition : public ATARV_Component {
public:
    float gridSpacing = 5; // m

    FIELDS(ATARV_Component, gridSpacing)
};
