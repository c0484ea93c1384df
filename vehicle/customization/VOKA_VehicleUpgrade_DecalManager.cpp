#include "vehicle/customization/VOKA_VehicleUpgrade_DecalManager.h"
#include "engine/render/Material.h"
#include "vehicle/customization/ShowParts.h"
#include "vehicle/customization/VOKA_CustomizationLoadout.h"
#include "vehicle/customization/VOKA_VehicleUpgrade_Decal.h"

std::array<VOKA_VehicleUpgrade_DecalManager::Place, 4> VOKA_VehicleUpgrade_DecalManager::Places()
{
    return {{{decalFront, index_decalFront},
             {decalBack, index_decalBack},
             {decalLeft, index_decalLeft},
             {decalRight, index_decalRight}}};
}

void VOKA_VehicleUpgrade_DecalManager::Clear()
{
    for (const Place& place : Places())
        if (place.decal && decal_Null) place.decal->SetDecal(decal_Null);
    DisableAll();
}

void VOKA_VehicleUpgrade_DecalManager::Initialize()
{
    const VOKA_CustomizationLoadout* const loadout = Loadout();
    if (!loadout) return;
    Clear();
    index_decalFront = loadout->decalIndexFront;
    index_decalBack = loadout->decalIndexBack;
    index_decalLeft = loadout->decalIndexLeft;
    index_decalRight = loadout->decalIndexRight;
    for (const Place& place : Places()) {
        const Ref<Material> material = PartAt(decals, place.index);
        if (!material || !place.decal) continue;
        ShowPart(place.decal, true);
        place.decal->SetDecal(material);
    }
}

void VOKA_VehicleUpgrade_DecalManager::UpgradeWithoutSave(int location, Ref<Material> material)
{
    if (location < 0 || location > 3) return;
    const Place place = Places()[size_t(location)];
    if (!place.decal) return;
    ShowPart(place.decal, true);
    place.decal->SetDecal(material);
    place.index = FindMaterialIndex(material);
}

void VOKA_VehicleUpgrade_DecalManager::Upgrade(int location, Ref<Material> material)
{
    UpgradeWithoutSave(location, material);
    KeepChoice();
}

int VOKA_VehicleUpgrade_DecalManager::FindMaterialIndex(Ref<Material> material) const
{
    return LastIndexOf(decals, material);
}

void VOKA_VehicleUpgrade_DecalManager::Restore()
{
    Clear();
    for (const Place& place : Places()) place.index = -1;
}

void VOKA_VehicleUpgrade_DecalManager::DisableAll()
{
    for (const Place& place : Places()) ShowPart(place.decal, false);
}

void VOKA_VehicleUpgrade_DecalManager::EnableAll()
{
    for (const Place& place : Places()) ShowPart(place.decal, true);
}
