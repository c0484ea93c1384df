#include "engine/ui/Control.h"
#include "engine/core/Clock.h"
#include "engine/core/Frame.h"
#include "engine/math/Numbers.h"
#include "engine/ui/Looks.h"
#include "engine/ui/UiGroup.h"

namespace {
std::vector<Ref<Control>> changing; // the only ones that cost anything in a frame
const AtStartFunction forgetChanging{[] { changing.clear(); }};
} // namespace

bool Control::IsInteractable() const
{
    if (!interactable) return false;
    for (const UiRect* r = UiRect::Of(*node); r; r = r->Parent())
        if (const UiGroup* group = r->parts.group.Pointer(); group && group->IsEnabled() && !group->Interactable())
            return false;
    return true;
}

void Control::SetInteractable(bool on)
{
    if (on == interactable) return;
    interactable = on;
    StateChanged();
}

Colour Control::Wanted() const
{
    const Colour& c = !IsInteractable() ? colours.disabled
                      : pointersDown    ? colours.pressed
                      : pointersOver    ? colours.highlighted
                      : selected        ? colours.selected
                                        : colours.normal;
    const float m = colours.multiplier;
    return {c.r * m, c.g * m, c.b * m, c.a};
}

void Control::StateChanged()
{
    from = shown;
    inkFrom = inkShown;
    faded = 0;
    if (moving || !node->ActiveInTree()) return; // Enabled shows the state of one that sleeps
    moving = true;
    changing.push_back(this);
}

bool Control::Fade(float seconds)
{
    faded = colours.fadeTime > 0 ? std::min(1.f, faded + seconds / colours.fadeTime) : 1;
    shown = Lerp(from, Wanted(), faded);
    const Ref<Graphic> graphic = targetGraphic ? targetGraphic : node->Get<Graphic>();
    if (graphic && transition == Transition::Tint) graphic->SetTint(shown);
    inkShown = Lerp(inkFrom, IsInteractable() ? 1 : looks::disabledAlpha, faded);
    if (ink) ink->SetTint({1, 1, 1, inkShown});
    return faded < 1;
}

void Control::UpdateAll()
{
    for (size_t i = 0; i < changing.size(); ++i) {
        const Ref<Control> control = changing[i];
        if (!control) continue;
        const float seconds = control->fresh ? 1e9f : Clock::unscaledDelta;
        control->fresh = false;
        const bool fades = control->Fade(seconds), moves = control->Animate(seconds);
        control->moving = fades || moves;
    }
    std::erase_if(changing, [](Ref<Control> c) { return !c || !c->moving; });
}

void Control::Enabled()
{
    StateChanged();
    fresh = true;
    Fade(1e9f);
    Animate(1e9f);
}

void Control::Disabled()
{
    pointersOver = pointersDown = 0;
    selected = false;
}

void Control::PointerEnter(PointerEvent&)
{
    ++pointersOver;
    StateChanged();
}
void Control::PointerExit(PointerEvent&)
{
    if (pointersOver) --pointersOver;
    StateChanged();
}
void Control::PointerDown(PointerEvent&)
{
    ++pointersDown;
    StateChanged();
}
void Control::PointerUp(PointerEvent&)
{
    if (pointersDown) --pointersDown;
    StateChanged();
}
void Control::Selected(PointerEvent&)
{
    selected = true;
    StateChanged();
}
void Control::Deselected(PointerEvent&)
{
    selected = false;
    StateChanged();
}
