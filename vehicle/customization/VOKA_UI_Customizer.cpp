#include "vehicle/customization/VOKA_UI_Customizer.h"
#include "engine/core/Node.h"
#include "engine/ui/Button.h"
#include "vehicle/customization/VOKA_Customizer.h"
#include "vehicle/customization/VOKA_VehicleUpgrade_CustomizationManager.h"
#include "vehicle/customization/VOKA_VehicleUpgrade_DecalManager.h"
#include "vehicle/customization/VOKA_VehicleUpgrade_NeonManager.h"
#include "vehicle/customization/VOKA_VehicleUpgrade_PaintManager.h"
#include "vehicle/customization/VOKA_VehicleUpgrade_SirenManager.h"
#include "vehicle/customization/VOKA_VehicleUpgrade_SpoilerManager.h"
#include "vehicle/customization/VOKA_VehicleUpgrade_UpgradeManager.h"
#include "vehicle/customization/VOKA_VehicleUpgrade_WheelManager.h"

void VOKA_UI_Customizer::CloseCustomizationPanels()
{
    for (const Ref<Node>& panel : {paints, wheels, customization, upgrades, spoilers, sirens, decals, neons})
        Show(panel, false);
}

void VOKA_UI_Customizer::OpenCustomizationPanel(Ref<Node> panel)
{
    CloseCustomizationPanels();
    Show(panel, true);
}

void VOKA_UI_Customizer::Frame()
{
    VOKA_Customizer* const c = Customizer().Pointer();
    const auto allow = [](const Ref<Button>& button, bool on) {
        if (button && button->OwnInteractable() != on) button->SetInteractable(on);
    };
    allow(paintsButton, c && c->PaintManager());
    allow(wheelsButton, c && c->WheelManager());
    allow(customizationButton, c && c->CustomizationManager());
    allow(upgradesButton, c && c->UpgradeManager());
    allow(spoilersButton, c && c->SpoilerManager());
    allow(sirensButton, c && c->SirenManager());
    allow(decalsButton, c && c->DecalManager());
    allow(neonsButton, c && c->NeonManager());
}
