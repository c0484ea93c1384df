#include "vehicle/customization/VOKA_VehicleUpgrade_SpoilerManager.h"
#include "vehicle/customization/ShowParts.h"
#include "vehicle/customization/VOKA_CustomizationLoadout.h"
#include "vehicle/customization/VOKA_VehicleUpgrade_Spoiler.h"

void VOKA_VehicleUpgrade_SpoilerManager::Show(int index)
{
    spoilerIndex = index;
    DisableAll();
    const Ref<VOKA_VehicleUpgrade_Spoiler> chosen = PartAt(spoilers, index);
    if (!chosen) return;
    ShowPart(chosen, true);
    const VOKA_CustomizationLoadout* const loadout = Loadout();
    if (chosen->bodyRenderer && loadout && loadout->HasPaint()) Paint(loadout->paint);
}

void VOKA_VehicleUpgrade_SpoilerManager::Initialize()
{
    const VOKA_CustomizationLoadout* const loadout = Loadout();
    if (!spoilers.empty() && loadout) Show(loadout->spoiler);
}

void VOKA_VehicleUpgrade_SpoilerManager::UpgradeWithoutSave(int index)
{
    if (!spoilers.empty()) Show(index);
}

void VOKA_VehicleUpgrade_SpoilerManager::Upgrade(int index)
{
    if (spoilers.empty()) return;
    Show(index);
    if (index != -1) KeepChoice();
}

void VOKA_VehicleUpgrade_SpoilerManager::Paint(Colour color)
{
    if (spoilerIndex == -1) return;
    for (const Ref<VOKA_VehicleUpgrade_Spoiler>& spoiler : spoilers)
        if (spoiler) spoiler->UpdatePaint(color);
}

void VOKA_VehicleUpgrade_SpoilerManager::Restore()
{
    spoilerIndex = -1;
    DisableAll();
}

void VOKA_VehicleUpgrade_SpoilerManager::DisableAll() { ShowAllParts(spoilers, false); }
void VOKA_VehicleUpgrade_SpoilerManager::EnableAll() { ShowAllParts(spoilers, true); }

void VOKA_VehicleUpgrade_SpoilerManager::GetAllSpoilers()
{
    spoilers = node->AllInTree<VOKA_VehicleUpgrade_Spoiler>(Which::All);
}
