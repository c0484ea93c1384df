#include "vehicle/customization/VOKA_VehicleUpgrade_PaintManager.h"
#include "engine/core/Node.h"
#include "engine/render/Material.h"
#include "vehicle/core/VOKA_CarController.h"
#include "vehicle/customization/VOKA_Customizer.h"
#include "vehicle/customization/VOKA_VehicleUpgrade_Paint.h"
#include "vehicle/customization/VOKA_VehicleUpgrade_SpoilerManager.h"

void VOKA_VehicleUpgrade_PaintManager::Initialize()
{
    const VOKA_CustomizationLoadout* const loadout = Loadout();
    if (paints.empty() || !loadout) return;
    color = loadout->paint;
    if (loadout->HasPaint()) Paint(color);
    else Restore();

    defaultColors.clear();
    for (const Ref<VOKA_VehicleUpgrade_Paint>& painter : paints)
        if (painter && painter->paintMaterial) defaultColors.push_back(painter->paintMaterial->GetColour(painter->id));
}

void VOKA_VehicleUpgrade_PaintManager::PaintWithoutSave(Colour wanted)
{
    if (paints.empty()) return;
    color = wanted;
    for (const Ref<VOKA_VehicleUpgrade_Paint>& painter : paints)
        if (painter) painter->UpdatePaint(color);

    const Ref<VOKA_Customizer> customizer = CarController() ? CarController()->Customizer() : nullptr;
    if (customizer && customizer->SpoilerManager() && !Same(color, VOKA_CustomizationLoadout::noPaint))
        customizer->SpoilerManager()->Paint(color);
}

void VOKA_VehicleUpgrade_PaintManager::Paint(Colour wanted)
{
    if (paints.empty()) return;
    PaintWithoutSave(wanted);
    KeepChoice();
}

void VOKA_VehicleUpgrade_PaintManager::Restore()
{
    if (const VOKA_CustomizationLoadout* const loadout = Loadout()) color = loadout->paint;
    for (size_t i = 0; i < std::min(defaultColors.size(), paints.size()); ++i) {
        if (!paints[i] || paints[i]->instanceMaterials.empty()) continue; // never painted: it shares its material
        paints[i]->UpdatePaint(defaultColors[i]);
        paints[i]->RestoreRim();
    }
}

void VOKA_VehicleUpgrade_PaintManager::GetAllPainters()
{
    paints = node->AllInTree<VOKA_VehicleUpgrade_Paint>(Which::All);
}

void VOKA_VehicleUpgrade_PaintManager::SetDefaults()
{
    GetAllPainters();
    if (paints.empty()) paints = {NewNode("Paint_1", node)->Add<VOKA_VehicleUpgrade_Paint>()};
}
