#include "vehicle/customization/VOKA_VehicleUpgrade_NeonManager.h"
#include "engine/render/Material.h"
#include "vehicle/customization/ShowParts.h"
#include "vehicle/customization/VOKA_CustomizationLoadout.h"
#include "vehicle/customization/VOKA_VehicleUpgrade_Neon.h"

Ref<VOKA_VehicleUpgrade_Neon> VOKA_VehicleUpgrade_NeonManager::Neon()
{
    if (!_neon) _neon = node->InTree<VOKA_VehicleUpgrade_Neon>(Which::All);
    if (!_neon) _neon = NewNode("Neon", node)->Add<VOKA_VehicleUpgrade_Neon>();
    return _neon;
}

void VOKA_VehicleUpgrade_NeonManager::Initialize()
{
    const VOKA_CustomizationLoadout* const loadout = Loadout();
    if (!loadout) return;
    Neon()->SetNeonMaterial(neon_Null);
    index = loadout->neonIndex;
    const Ref<Material> material = PartAt(neons, index);
    if (!material) return;
    ShowPart(Neon(), true);
    Neon()->SetNeonMaterial(material);
}

void VOKA_VehicleUpgrade_NeonManager::UpgradeWithoutSave(Ref<Material> material)
{
    ShowPart(Neon(), true);
    Neon()->SetNeonMaterial(material);
    index = FindMaterialIndex(material);
}

void VOKA_VehicleUpgrade_NeonManager::Upgrade(Ref<Material> material)
{
    UpgradeWithoutSave(material);
    KeepChoice();
}

int VOKA_VehicleUpgrade_NeonManager::FindMaterialIndex(Ref<Material> material) const
{
    return LastIndexOf(neons, material);
}

void VOKA_VehicleUpgrade_NeonManager::Restore()
{
    if (!neon_Null) return;
    Neon()->SetNeonMaterial(neon_Null);
    DisableAll();
}

void VOKA_VehicleUpgrade_NeonManager::DisableAll() { ShowPart(Neon(), false); }
void VOKA_VehicleUpgrade_NeonManager::EnableAll() { ShowPart(Neon(), true); }
