#include "vehicle/input_camera_hud/hud/VOKA_UI_ButtonTransitionHandler.h"
#include "engine/core/Node.h"
#include "engine/math/Numbers.h"
#include "engine/ui/Controls.h"
#include "engine/ui/TextGraphic.h"
#include "engine/ui/UiEvents.h"
#include "vehicle/input_camera_hud/hud/VOKA_UI_ButtonTransition.h"

namespace {
bool WithinOneStep(Colour a, Colour b, float step)
{
    return std::fabs(a.r - b.r) <= step && std::fabs(a.g - b.g) <= step && std::fabs(a.b - b.b) <= step &&
           std::fabs(a.a - b.a) <= step;
}
Colour Brightened(Colour c, float factor)
{
    return {Clamp01(c.r * factor), Clamp01(c.g * factor), Clamp01(c.b * factor), c.a};
}
Colour Blended(Colour c, Colour towards, float share)
{
    return {Lerp(c.r, towards.r, share), Lerp(c.g, towards.g, share), Lerp(c.b, towards.b, share), c.a};
}
} // namespace

void VOKA_UI_ButtonTransitionHandler::Initialize(Ref<VOKA_UI_ButtonTransition> newOwner, Ref<Control> control)
{
    owner = newOwner;
    selectable = control;
    baseScale = node->LocalScale();
    currentMultiplier = targetMultiplier = 1;
    lastInteractable = CanInteract();
    CollectLabels();
    Evaluate();
}

// ---- labels ----

bool VOKA_UI_ButtonTransitionHandler::IsOwnLabel(const TextGraphic& graphic) const
{
    return (!selectable || selectable->targetGraphic.Pointer() != &graphic) &&
           graphic.node->InParents<Control>() == selectable;
}

void VOKA_UI_ButtonTransitionHandler::CollectLabels()
{
    labels.clear();
    node->EachInTree<TextGraphic>(Which::All, [&](TextGraphic& text) {
        if (IsOwnLabel(text)) labels.push_back({&text, text.GetColour(), text.GetColour()});
    });
}

void VOKA_UI_ButtonTransitionHandler::ResampleLabelColors()
{
    for (Label& label : labels)
        if (label.text) label.baseColor = label.currentColor = label.text->GetColour();
}

Colour VOKA_UI_ButtonTransitionHandler::ResolveLabelColor(Colour base) const
{
    if (!owner || !owner->tintLabels) return base;
    const VOKA_UI_ButtonTransition& look = *owner;
    if (Reacts()) {
        if (look.labelTintMode == VOKA_UI_ButtonTransition::LabelTintMode::Brightness)
            return Brightened(base, pressing ? look.pressLabelBrightness : look.hoverLabelBrightness);
        return pressing ? Blended(base, look.pressLabelColor, look.pressLabelBlend)
                        : Blended(base, look.hoverLabelColor, look.hoverLabelBlend);
    }
    if (!CanInteract() && look.dimLabelsWhenDisabled) base.a *= look.disabledLabelAlpha;
    return base;
}

void VOKA_UI_ButtonTransitionHandler::Show(Label& label, Colour colour)
{
    label.currentColor = colour;
    if (label.text) label.text->SetColour(colour);
}

// ---- state ----

bool VOKA_UI_ButtonTransitionHandler::CanInteract() const { return !selectable || selectable->IsInteractable(); }
bool VOKA_UI_ButtonTransitionHandler::Reacts() const { return (pressing || hovering || selected) && CanInteract(); }

void VOKA_UI_ButtonTransitionHandler::Evaluate()
{
    targetMultiplier = 1;
    if (!owner) return;
    if (selectable && Reacts()) targetMultiplier = pressing ? owner->pressScale : owner->hoverScale;
    if (registered || IsSettled()) return;
    registered = true;
    owner->Register(*this);
}

bool VOKA_UI_ButtonTransitionHandler::IsSettled() const
{
    if (!Nearly(currentMultiplier, targetMultiplier)) return false;
    for (const Label& label : labels)
        if (!WithinOneStep(label.currentColor, ResolveLabelColor(label.baseColor), snapThreshold)) return false;
    return true;
}

bool VOKA_UI_ButtonTransitionHandler::Tick(float deltaTime)
{
    registered = owner && IsActiveAndEnabled();
    if (!registered) return false;
    const float share = FollowShare(1 / std::max(owner->duration * 0.35f, 0.0001f), deltaTime);
    currentMultiplier += (targetMultiplier - currentMultiplier) * share;
    if (std::fabs(targetMultiplier - currentMultiplier) <= 0.0005f) currentMultiplier = targetMultiplier;
    ApplyScale();
    for (Label& label : labels) {
        const Colour wanted = ResolveLabelColor(label.baseColor), next = Lerp(label.currentColor, wanted, share);
        Show(label, WithinOneStep(next, wanted, snapThreshold) ? wanted : next);
    }
    return registered = !IsSettled();
}

void VOKA_UI_ButtonTransitionHandler::ApplyScale()
{
    node->SetLocalScale(Nearly(currentMultiplier, 1) ? baseScale : baseScale * currentMultiplier);
}

void VOKA_UI_ButtonTransitionHandler::WatchInteractable()
{
    if (!selectable || !IsActiveAndEnabled() || selectable->IsInteractable() == lastInteractable) return;
    lastInteractable = !lastInteractable;
    if (!lastInteractable) hovering = pressing = false;
    Evaluate();
}

void VOKA_UI_ButtonTransitionHandler::SnapToCurrentState()
{
    currentMultiplier = targetMultiplier;
    ApplyScale();
    for (Label& label : labels) Show(label, ResolveLabelColor(label.baseColor));
}

void VOKA_UI_ButtonTransitionHandler::ForceSettle()
{
    hovering = pressing = selected = registered = false;
    currentMultiplier = targetMultiplier = 1;
    node->SetLocalScale(baseScale);
    for (Label& label : labels) Show(label, label.baseColor);
}

void VOKA_UI_ButtonTransitionHandler::Enabled()
{
    if (!owner) return; // not initialised yet
    lastInteractable = CanInteract();
    SnapToCurrentState();
    Evaluate();
}

void VOKA_UI_ButtonTransitionHandler::Disabled()
{
    if (!owner) return;
    owner->Unregister(*this);
    ForceSettle();
}

// ---- pointers ----

void VOKA_UI_ButtonTransitionHandler::PointerEnter(PointerEvent&)
{
    hovering = true;
    Evaluate();
}
void VOKA_UI_ButtonTransitionHandler::PointerExit(PointerEvent&)
{
    hovering = pressing = false;
    Evaluate();
}
void VOKA_UI_ButtonTransitionHandler::PointerDown(PointerEvent& event)
{
    if (event.button != PointerButton::Primary) return;
    pressing = true;
    Evaluate();
}
void VOKA_UI_ButtonTransitionHandler::PointerUp(PointerEvent& event)
{
    if (event.button != PointerButton::Primary) return;
    pressing = false;
    Evaluate();
}
void VOKA_UI_ButtonTransitionHandler::Selected(PointerEvent&)
{
    selected = true;
    Evaluate();
}
void VOKA_UI_ButtonTransitionHandler::Deselected(PointerEvent&)
{
    selected = false;
    Evaluate();
}

void VOKA_UI_ButtonTransitionHandler::Click(PointerEvent& event)
{
    if (event.button != PointerButton::Primary || !owner || !owner->deselectOnPointerClick) return;
    if (!selectable.As<Button>() && !selectable.As<Toggle>()) return;
    const Ref<UiEvents> events = UiEvents::Current();
    if (events && events->Selected() == Ref<Node>(node)) events->Select({});
}
