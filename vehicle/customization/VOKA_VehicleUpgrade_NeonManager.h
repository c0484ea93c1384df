#pragma once
#include "vehicle/customization/VOKA_UpgradeComponent.h"
#include <vector>

class Material;
class VOKA_VehicleUpgrade_Neon;

// The glow below the car.
class VOKA_VehicleUpgrade_NeonManager : public VOKA_UpgradeComponent {
public:
    Ref<VOKA_VehicleUpgrade_Neon> _neon;
    int index = -1;
    std::vector<Ref<Material>> neons;
    Ref<Material> neon_Null; // shows nothing

    Ref<VOKA_VehicleUpgrade_Neon> Neon(); // made at the first call when there is none

    void Initialize() override;
    void Restore() override; // needs neon_Null
    void Upgrade(Ref<Material> material);
    void UpgradeWithoutSave(Ref<Material> material);
    int FindMaterialIndex(Ref<Material> material) const; // the last one; -1 none
    void DisableAll();
    void EnableAll();

    FIELDS(VOKA_UpgradeComponent, _neon, index, neons, neon_Null)
};
