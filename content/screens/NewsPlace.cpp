#include "content/screens/NewsPlace.h"
#include "engine/ui/ScreenOwner.h"
#include "engine/ui/UiRect.h"
#include "game/core/TARV_GameplayManager.h"
#include "game/missions/TARV_MissionMarkerInputHandler.h"

void NewsPlace::Enabled()
{
    const Ref<TARV_GameplayManager> gameplay = TARV_GameplayManager::Instance();
    const Ref<TARV_MissionMarkerInputHandler> rings = FoundInScene<TARV_MissionMarkerInputHandler>();
    const bool atSign = rings && rings->IsMarkerActive() && gameplay && !gameplay->OnMission();
    UiRect& panel = *UiRect::Of(*node);
    const Ref<ScreenPart> page = ScreenOwner::Top();
    const bool covers = ScreenOwner::TakesKeys() || (page && page->role == ScreenRole::Window);
    const float place = covers ? overMenu : atSign ? -belowSign * panel.Parent()->Size().y : usual;
    panel.SetAnchoredPosition({0, place});
}
