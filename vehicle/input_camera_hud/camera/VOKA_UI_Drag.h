#pragma once
#include "engine/ui/PointerEvent.h"
#include "vehicle/input_camera_hud/hud/VOKA_UIComponent.h"

// An area on which dragging turns the player's view. It lies behind all other controls.
class VOKA_UI_Drag : public VOKA_UIComponent, public PointerHandler {
public:
    void Drag(PointerEvent& event) override;
    void EndDrag(PointerEvent& event) override;

    FIELDS(VOKA_UIComponent)
};
