#pragma once
#include "game/core/ATARV_Manager.h"
#include "game/ui/TARV_TutorialData.h"

// Shows lessons when something happens for the first time.
class TARV_TutorialManager : public ATARV_Manager {
public:
    using TutorialID = TARV_TutorialData::TutorialID;

    std::vector<Ref<TARV_TutorialData>> allTutorials;
    bool tutorialsEnabled = true;

    static Ref<TARV_TutorialManager> Instance() { return FoundInScene<TARV_TutorialManager>(); }
    Ref<TARV_TutorialData> GetTutorialData(TutorialID id) const; // or none
    bool ShowTutorial(TutorialID id) { return false; }           // true: it will be shown

    FIELDS(ATARV_Manager, allTutorials, tutorialsEnabled)
};

// Nothing happens in a scene without lessons.
inline void Teach(TARV_TutorialData::TutorialID id)
{
    if (const Ref<TARV_TutorialManager> tutorials = TARV_TutorialManager::Instance()) tutorials->ShowTutorial(id);
}
