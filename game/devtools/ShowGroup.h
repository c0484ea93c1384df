#pragma once
#include "engine/ui/UiGroup.h"

// For the eye and for the pointer alike; nothing without the group.
inline void ShowGroup(Ref<UiGroup> group, bool visible)
{
    if (!group) return;
    group->SetAlpha(visible ? 1 : 0);
    group->interactable = group->blocksPointer = visible;
}
