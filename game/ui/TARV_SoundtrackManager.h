#pragma once
#include "game/core/ATARV_Manager.h"

// Plays the music.
class TARV_SoundtrackManager : public ATARV_Manager {
    FIELDS(ATARV_Manager)
};
