#include "engine/ui/BackButtons.h"
#include "engine/ui/ScreenPart.h"
#include "engine/ui/UiPointers.h"

void BackButtons::Add(Ref<Button> button)
{
    const Ref<ScreenPart> page = button->node->InParents<ScreenPart>();
    const Ref<BackButtons> ways = page->node->GetOrAdd<BackButtons>();
    if (ways->buttons.empty()) page->back.Add<&BackButtons::Press>(ways);
    ways->buttons.push_back(button);
}

void BackButtons::Press()
{
    const auto shows = std::ranges::find_if(buttons, [](Ref<Button> b) { return b && b->IsActiveAndEnabled(); });
    if (shows == buttons.end()) return;
    PointerEvent click; // others on its node may listen for one, too
    UiPointers::Send(PointerKind::Click, (*shows)->node, click);
}
