#include "game/ui/TARV_TutorialManager.h"

Ref<TARV_TutorialData> TARV_TutorialManager::GetTutorialData(TutorialID id) const
{
    for (const Ref<TARV_TutorialData>& tutorial : allTutorials)
        if (tutorial && tutorial->tutorialID == id) return tutorial;
    return {};
}
