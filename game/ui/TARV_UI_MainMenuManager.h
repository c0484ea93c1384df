#pragma once
#include "game/core/ATARV_Manager.h"

class Button;
class TextGraphic;

// The garage's screens.
class TARV_UI_MainMenuManager : public ATARV_Manager {
public:
    std::vector<Ref<Node>> panels;
    Ref<TextGraphic> panelTitleText, moneyText, vehiclePriceText;
    Ref<Button> selectVehicleButton, purchaseVehicleButton;

    static Ref<TARV_UI_MainMenuManager> Instance() { return FoundInScene<TARV_UI_MainMenuManager>(); }

    FIELDS(ATARV_Manager, panels, panelTitleText, moneyText, vehiclePriceText, selectVehicleButton,
           purchaseVehicleButton)
};
