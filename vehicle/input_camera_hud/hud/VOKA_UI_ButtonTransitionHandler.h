#pragma once
#include "engine/core/Component.h"
#include "engine/math/Vec.h"
#include "engine/ui/PointerEvent.h"
#include <vector>

class Control;
class TextGraphic;
class VOKA_UI_ButtonTransition;

// One control's share of VOKA_UI_ButtonTransition, which puts it there.
class VOKA_UI_ButtonTransitionHandler : public Component, public PointerHandler {
public:
    static constexpr bool onePerNode = true;

    struct Label {
        Ref<TextGraphic> text;
        Colour baseColor, currentColor;
    };

    // State
    Ref<VOKA_UI_ButtonTransition> owner;
    Ref<Control> selectable;
    Vec3 baseScale{1, 1, 1};
    std::vector<Label> labels;
    float currentMultiplier = 1, targetMultiplier = 1;
    bool hovering = false, pressing = false, selected = false;
    bool lastInteractable = true;
    bool registered = false; // among the owner's active ones

    void Initialize(Ref<VOKA_UI_ButtonTransition> owner, Ref<Control> selectable);
    bool Tick(float deltaTime); // true: it still moves
    void Evaluate();
    void WatchInteractable();
    void ForceSettle();
    void SnapToCurrentState();
    bool IsSettled() const;
    Colour ResolveLabelColor(Colour baseColor) const;
    void CollectLabels();
    bool IsOwnLabel(const TextGraphic& graphic) const;
    void ResampleLabelColors();

    void Enabled() override;
    void Disabled() override;
    void PointerEnter(PointerEvent& event) override;
    void PointerExit(PointerEvent& event) override;
    void PointerDown(PointerEvent& event) override;
    void PointerUp(PointerEvent& event) override;
    void Click(PointerEvent& event) override;
    void Selected(PointerEvent& event) override;
    void Deselected(PointerEvent& event) override;

    FIELDS(Component)

private:
    static constexpr float snapThreshold = 0.002f; // of a colour channel

    bool CanInteract() const;
    bool Reacts() const; // usable and under the pointer, pressed or selected
    void ApplyScale();
    void Show(Label& label, Colour colour);
};
