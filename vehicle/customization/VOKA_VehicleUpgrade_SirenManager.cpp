#include "vehicle/customization/VOKA_VehicleUpgrade_SirenManager.h"
#include "vehicle/customization/ShowParts.h"
#include "vehicle/customization/VOKA_CustomizationLoadout.h"
#include "vehicle/customization/VOKA_VehicleUpgrade_Siren.h"

void VOKA_VehicleUpgrade_SirenManager::UpgradeWithoutSave(int index)
{
    if (sirens.empty()) return;
    sirenIndex = index;
    DisableAll();
    ShowPart(PartAt(sirens, index), true);
}

void VOKA_VehicleUpgrade_SirenManager::Initialize()
{
    if (const VOKA_CustomizationLoadout* const loadout = Loadout()) UpgradeWithoutSave(loadout->siren);
}

void VOKA_VehicleUpgrade_SirenManager::Upgrade(int index)
{
    if (sirens.empty()) return;
    UpgradeWithoutSave(index);
    KeepChoice();
}

void VOKA_VehicleUpgrade_SirenManager::Restore()
{
    sirenIndex = -1;
    DisableAll();
}

void VOKA_VehicleUpgrade_SirenManager::DisableAll() { ShowAllParts(sirens, false); }
void VOKA_VehicleUpgrade_SirenManager::EnableAll() { ShowAllParts(sirens, true); }

void VOKA_VehicleUpgrade_SirenManager::GetAllSirens()
{
    sirens = node->AllInTree<VOKA_VehicleUpgrade_Siren>(Which::All);
}
