#include "content/screens/NewsPlace.h"
#include "engine/core/Application.h"
#include "engine/ui/ScreenOwner.h"
#include "engine/ui/UiRect.h"
#include "game/core/TARV_GameplayManager.h"
#include "game/missions/TARV_MissionMarkerInputHandler.h"

static bool PageIsOpen() // where messages usually stand
{
    const Ref<ScreenPart> page = ScreenOwner::Top();
    return ScreenOwner::TakesKeys() || (page && (page->role == ScreenRole::Window || page->role == ScreenRole::Dialog));
}

void NewsPlace::Enabled()
{
    const Ref<TARV_GameplayManager> gameplay = TARV_GameplayManager::Instance();
    const Ref<TARV_MissionMarkerInputHandler> rings = FoundInScene<TARV_MissionMarkerInputHandler>();
    const bool atSign = rings && rings->IsMarkerActive() && gameplay && !gameplay->OnMission();
    UiRect& panel = *UiRect::Of(*node);
    panel.SetAnchoredPosition({0, atSign ? -belowSign * panel.Parent()->Size().y : usual});
    Frame();
}

void NewsPlace::Frame() // a page may open later than the message
{
    if (!PageIsOpen()) return;
    UiRect& panel = *UiRect::Of(*node);
    const bool tabsAtTheTop = Application::phone && ScreenOwner::TakesKeys(); // then it stands at the lower edge
    panel.SetAnchoredPosition({0, tabsAtTheTop ? panel.Size().y - panel.Parent()->Size().y - overMenu : overMenu});
}
