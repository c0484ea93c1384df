#pragma once
#include "game/core/ATARV_Component.h"

// Talk among the players of a room.
class TARV_ChatManager : public ATARV_Component {
    FIELDS(ATARV_Component)
};
