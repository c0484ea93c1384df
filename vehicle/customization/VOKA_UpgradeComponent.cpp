#include "vehicle/customization/VOKA_UpgradeComponent.h"
#include "engine/core/Log.h"
#include "engine/core/Node.h"
#include "vehicle/core/VOKA_CarController.h"
#include "vehicle/customization/VOKA_Customizer.h"

Ref<VOKA_Customizer> VOKA_UpgradeComponent::Customizer()
{
    const Ref<VOKA_CarController> car = CarController();
    if (const Ref<VOKA_Customizer> customizer = car ? car->Customizer() : nullptr) return customizer;
    LogError("Customizer component couldn't found on the " + (car ? car->node : node)->name + "!", this);
    return {};
}

VOKA_CustomizationLoadout* VOKA_UpgradeComponent::Loadout()
{
    const Ref<VOKA_Customizer> customizer = Customizer();
    return customizer ? &customizer->GetLoadout() : nullptr;
}

void VOKA_UpgradeComponent::Save()
{
    if (const Ref<VOKA_Customizer> customizer = Customizer()) customizer->Save();
}

void VOKA_UpgradeComponent::Load()
{
    if (const Ref<VOKA_Customizer> customizer = Customizer()) customizer->Load();
}

void VOKA_UpgradeComponent::Refresh(Ref<VOKA_UpgradeComponent> component)
{
    if (VOKA_CustomizationLoadout* const loadout = Loadout()) loadout->UpdateLoadout(component);
}

void VOKA_UpgradeComponent::KeepChoice()
{
    const Ref<VOKA_Customizer> customizer = Customizer();
    if (!customizer) return;
    customizer->GetLoadout().UpdateLoadout(this);
    if (customizer->autoSave) customizer->Save();
}
