#pragma once
#include "game/core/ATARV_Manager.h"
#include <string>

// The scene's online play.
class TARV_NetworkManager : public ATARV_Manager {
public:
    std::string playerName = "Player"; // that others see

    static Ref<TARV_NetworkManager> Instance() { return FoundInScene<TARV_NetworkManager>(); }

    FIELDS(ATARV_Manager, playerName)
};
