#pragma once
#include "engine/core/Fields.h"
#include "engine/ui/PointerEvent.h"

class VOKA_UI_ReplayPanel;

// The whole screen behind the replay's controls: one finger turns the camera, two fingers zoom it.
class VOKA_UI_ReplayDragSurface : public Component, public PointerHandler {
public:
    static constexpr bool onePerNode = true;

    Ref<VOKA_UI_ReplayPanel> panel;

    void PointerDown(PointerEvent& event) override;
    void PointerUp(PointerEvent& event) override;
    void Drag(PointerEvent& event) override;
    void EndDrag(PointerEvent& event) override;
    void Scroll(PointerEvent& event) override;
    void Disabled() override;

    FIELDS(Component, panel)

private:
    friend struct ReplayInsides; // of the replay probe

    struct Touch {
        bool down = false;
        int id = 0;
        Vec2 position; // pixels

        bool Is(int pointer) const { return down && id == pointer; }
    };
    float Spread() const { return Length(a.position - b.position); }

    Touch a, b;
    float pinchDistance = -1; // pixels between them; -1: the next movement sets it
};
