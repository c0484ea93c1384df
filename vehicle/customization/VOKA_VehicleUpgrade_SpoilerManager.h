#pragma once
#include "vehicle/customization/VOKA_UpgradeComponent.h"
#include <vector>

class VOKA_VehicleUpgrade_Spoiler;

// Shows one of the spoilers that stand ready on the car, in the colour of its body.
class VOKA_VehicleUpgrade_SpoilerManager : public VOKA_UpgradeComponent {
public:
    std::vector<Ref<VOKA_VehicleUpgrade_Spoiler>> spoilers;
    int spoilerIndex = -1;
    bool paintSpoilers = true; // a note for authors

    void Initialize() override;
    void Restore() override;
    void Upgrade(int index); // -1: none, which is not stored
    void UpgradeWithoutSave(int index);
    void Paint(Colour color);
    void DisableAll();
    void EnableAll();

    void GetAllSpoilers(); // authoring: lists those below

    FIELDS(VOKA_UpgradeComponent, spoilers, spoilerIndex, paintSpoilers)

private:
    void Show(int index);
};
