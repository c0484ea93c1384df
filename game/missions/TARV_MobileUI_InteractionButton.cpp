#include "game/missions/TARV_MobileUI_InteractionButton.h"
#include "engine/core/Log.h"
#include "engine/ui/Button.h"
#include "game/core/ATARV_Manager.h"
#include "game/missions/TARV_MissionMarkerInputHandler.h"
#include "vehicle/core/VOKA_RuntimeSettings.h"
#include "vehicle/core/VOKA_Settings.h"

void TARV_MobileUI_InteractionButton::Started()
{
    if (!actualButton)
        return LogError("[TARV_MobileUI] 'actualButton' field is not assigned and no 'Visuals' child was found!");
    if (const Ref<Button> button = actualButton->InTree<Button>(Which::All)) {
        button->click.Clear();
        button->click.Add<&TARV_MobileUI_InteractionButton::OnInteract>(this);
    } else LogError("[TARV_MobileUI] The assigned 'actualButton' does not have a Button component!");
    actualButton->SetActive(false);
}

void TARV_MobileUI_InteractionButton::OnInteract() { TARV_MissionMarkerInputHandler::Instance()->Interact(); }

void TARV_MobileUI_InteractionButton::Frame()
{
    if (!actualButton) return;
    const Ref<VOKA_Settings> settings = VOKA_RuntimeSettings::VOKASettingsInstance();
    const bool wanted =
        settings && settings->mobileControllerEnabled && TARV_MissionMarkerInputHandler::Instance()->IsMarkerActive();
    if (actualButton->OwnActive() != wanted) actualButton->SetActive(wanted);
}
