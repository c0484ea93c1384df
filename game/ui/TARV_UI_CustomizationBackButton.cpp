#include "game/ui/TARV_UI_CustomizationBackButton.h"
#include "game/core/TARV.h"
#include "game/core/TARV_MainMenuManager.h"
#include "game/ui/TARV_UI_Informer.h"
#include "game/ui/TARV_UI_MainMenuManager.h"

void TARV_UI_CustomizationBackButton::OnClick()
{
    const Ref<TARV_MainMenuManager> garage = TARV_MainMenuManager::Instance();
    if (!garage) return TARV::DebugLogWarning("TARV_MainMenuManager.Instance is null!");
    if (!garage->itemsInCart.empty()) return Inform("Cart has unsaved items! Clear or purchase first.");
    garage->StoreCustomization(); // a change among owned parts would be lost with the next car
    if (const Ref<TARV_UI_MainMenuManager> screen = TARV_UI_MainMenuManager::Instance()) {
        screen->OpenPanel(mainMenuPanel);
        screen->SetPanelTitleText("Main Menu");
    }
}
