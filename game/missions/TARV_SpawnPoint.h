#pragma once
#include "game/core/ATARV_Component.h"

// Marks a place where a player's car may appear.
class TARV_SpawnPoint : public ATARV_Component {
    FIELDS(ATARV_Component)
};
