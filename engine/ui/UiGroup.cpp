#include "engine/ui/UiGroup.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Control.h"

static void Redraw(const Node& node)
{
    if (const Ref<Canvas> canvas = UiRect::Of(node)->GetCanvas()) canvas->MarkChanged();
}

UiGroup::UiGroup() { UiRect::Of(*node)->parts.group = this; }
void UiGroup::Enabled() { Redraw(*node); }
void UiGroup::Disabled() { Redraw(*node); }

void UiGroup::SetInteractable(bool on)
{
    if (on == interactable) return;
    interactable = on;
    node->EachInTree<Control>(Which::Active, [](Control& control) { control.StateChanged(); });
}
void UiGroup::SetAlpha(float a)
{
    if (a == alpha) return;
    alpha = a;
    Redraw(*node);
}

UiMask::UiMask() { UiRect::Of(*node)->parts.mask = this; }
