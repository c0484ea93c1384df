#pragma once
#include "engine/math/Vec.h"
#include "engine/ui/PointerEvent.h"
#include "game/core/ATARV_Component.h"

// An invisible area of the garage screen. Drags on all of them add up until the orbit camera takes them.
class TARV_UI_Drag : public ATARV_Component, public PointerHandler {
public:
    static inline Vec2 dragInput;

    static void ResetInputs() { dragInput = {}; }

    void Enabled() override { ResetInputs(); }
    void Disabled() override { ResetInputs(); }
    void Drag(PointerEvent& event) override
    {
        constexpr float perPixel = 0.02f;
        dragInput += Vec2{event.delta.x, -event.delta.y} * perPixel;
    }

    FIELDS(ATARV_Component)
};
