#pragma once
#include "engine/ui/Graphic.h"
#include "engine/ui/PointerEvent.h"

enum class Transition : uint8_t { Tint, None };

struct ControlColours {                 // factors beside the graphic's own colour, never written into it
    Colour normal{1, 1, 1, 1};
    Colour highlighted{1.15f, 1.15f, 1.15f, 1};
    Colour pressed{0.85f, 0.85f, 0.85f, 1};
    Colour selected{1, 1, 1, 1};
    Colour disabled{0.8f, 0.8f, 0.8f, 0.5f};
    float multiplier = 1;
    float fadeTime = 0.1f;              // s, real time
};

// The base of all that a player can press.
class Control : public Component, public PointerHandler {
public:
    Ref<Graphic> targetGraphic;         // tinted by state; none: the one on the same node
    ControlColours colours;
    Transition transition = Transition::Tint;

    bool OwnInteractable() const { return interactable; }
    void SetInteractable(bool);
    bool IsInteractable() const;        // own flag and every group above

    void Enabled() override;
    void Disabled() override;
    void Frame() override;
    void PointerEnter(PointerEvent&) override;
    void PointerExit(PointerEvent&) override;
    void PointerDown(PointerEvent&) override;
    void PointerUp(PointerEvent&) override;
    void Selected(PointerEvent&) override;
    void Deselected(PointerEvent&) override;

protected:
    bool interactable = true;
};
