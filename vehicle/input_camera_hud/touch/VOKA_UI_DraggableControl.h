#pragma once
#include "engine/math/Vec.h"
#include "engine/ui/PointerEvent.h"
#include "vehicle/input_camera_hud/hud/VOKA_UIComponent.h"

class UiRect;
class VOKA_UI_MobileLayoutManager;

// Drags a touch control to another place. The layout manager puts it there while the player edits.
class VOKA_UI_DraggableControl : public VOKA_UIComponent, public PointerHandler {
public:
    static constexpr bool onePerNode = true;

    Ref<VOKA_UI_MobileLayoutManager> manager;
    Ref<UiRect> rectTransformCached, container;
    Vec2 grabOffset; // from the finger to the control's pivot

    void Initialize(Ref<VOKA_UI_MobileLayoutManager> owner);
    bool IsUsable() const;

    void BeginDrag(PointerEvent& event) override;
    void Drag(PointerEvent& event) override;
    void EndDrag(PointerEvent& event) override;
    bool DragsAtOnce() const override { return true; }

    FIELDS(VOKA_UIComponent)
};
