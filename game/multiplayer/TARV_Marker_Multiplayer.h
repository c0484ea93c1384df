#pragma once
#include "game/core/ATARV_Component.h"

// The sign in the world that leads to online play.
class TARV_Marker_Multiplayer : public ATARV_Component {
    FIELDS(ATARV_Component)
};
