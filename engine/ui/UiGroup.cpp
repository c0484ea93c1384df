#include "engine/ui/UiGroup.h"
#include "engine/core/Frame.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Control.h"

namespace {
std::vector<Ref<UiGroup>> groups; // switched on
const AtStartFunction forgetGroups{[] { groups.clear(); }};

void Redraw(const Node& node)
{
    if (const Ref<Canvas> canvas = UiRect::Of(node)->GetCanvas()) canvas->MarkChanged();
}
} // namespace

UiGroup::UiGroup() { UiRect::Of(*node)->parts.group = this; }
void UiGroup::Enabled()
{
    groups.push_back(this);
    Redraw(*node);
}
void UiGroup::Disabled()
{
    std::erase(groups, Ref<UiGroup>(this));
    Redraw(*node);
}
void UiGroup::TellControls()
{
    for (size_t i = 0; i < groups.size(); ++i) {
        UiGroup* group = groups[i].Pointer();
        if (!group || group->interactable == group->knownInteractable) continue;
        group->knownInteractable = group->interactable;
        group->node->EachInTree<Control>(Which::Active, [](Control& control) { control.StateChanged(); });
    }
}
void UiGroup::SetAlpha(float a)
{
    if (a == alpha) return;
    alpha = a;
    Redraw(*node);
}

UiMask::UiMask() { UiRect::Of(*node)->parts.mask = this; }
