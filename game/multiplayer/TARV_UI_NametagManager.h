#pragma once
#include "game/core/ATARV_Manager.h"

// The names above the other players' cars.
class TARV_UI_NametagManager : public ATARV_Manager {
    FIELDS(ATARV_Manager)
};
