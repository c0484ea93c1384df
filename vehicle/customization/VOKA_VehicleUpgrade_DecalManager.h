#pragma once
#include "vehicle/customization/VOKA_UpgradeComponent.h"
#include <array>
#include <vector>

class Material;
class VOKA_VehicleUpgrade_Decal;

// Pictures on the car. Locations: 0 front, 1 back, 2 left, 3 right.
class VOKA_VehicleUpgrade_DecalManager : public VOKA_UpgradeComponent {
public:
    Ref<VOKA_VehicleUpgrade_Decal> decalFront, decalBack, decalLeft, decalRight;
    int index_decalFront = -1, index_decalBack = -1, index_decalLeft = -1, index_decalRight = -1;
    std::vector<Ref<Material>> decals;
    Ref<Material> decal_Null; // shows nothing

    void Initialize() override;
    void Restore() override;
    void Upgrade(int location, Ref<Material> material);
    void UpgradeWithoutSave(int location, Ref<Material> material);
    int FindMaterialIndex(Ref<Material> material) const; // the last one; -1 none
    void DisableAll();
    void EnableAll();

    FIELDS(VOKA_UpgradeComponent, decalFront, decalBack, decalLeft, decalRight, index_decalFront, index_decalBack,
           index_decalLeft, index_decalRight, decals, decal_Null)

private:
    struct Place {
        Ref<VOKA_VehicleUpgrade_Decal> decal;
        int& index;
    };
    std::array<Place, 4> Places();
    void Clear(); // the empty material on all, hidden
};
