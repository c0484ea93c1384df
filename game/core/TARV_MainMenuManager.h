#pragma once
#include "game/core/ATARV_Manager.h"
#include "game/core/TARV_CartItem.h"

class TARV_SpawnPoint;
class VOKA_CarController;

// The garage: shows the cars.
class TARV_MainMenuManager : public ATARV_Manager {
public:
    Ref<TARV_SpawnPoint> spawnPoint; // where the shown car stands
    Ref<VOKA_CarController> currentVehicle;
    int selectedVehicleIndex = 0; // place in TARV_PlayerVehicles
    std::vector<TARV_CartItem> itemsInCart;

    static Ref<TARV_MainMenuManager> Instance() { return FoundInScene<TARV_MainMenuManager>(); }

    FIELDS(ATARV_Manager, spawnPoint)
};
