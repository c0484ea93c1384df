#pragma once
#include "vehicle/customization/VOKA_UpgradeComponent.h"
#include <vector>

class VOKA_VehicleUpgrade_Siren;

// Shows one of the sirens that stand ready on the car.
class VOKA_VehicleUpgrade_SirenManager : public VOKA_UpgradeComponent {
public:
    std::vector<Ref<VOKA_VehicleUpgrade_Siren>> sirens;
    int sirenIndex = -1;

    void Initialize() override;
    void Restore() override;
    void Upgrade(int index); // -1: none
    void UpgradeWithoutSave(int index);
    void DisableAll();
    void EnableAll();

    void GetAllSirens(); // authoring: lists those below

    FIELDS(VOKA_UpgradeComponent, sirens, sirenIndex)
};
