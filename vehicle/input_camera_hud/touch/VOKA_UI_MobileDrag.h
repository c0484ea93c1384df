#pragma once
#include "engine/ui/PointerEvent.h"
#include "vehicle/input_camera_hud/hud/VOKA_UIComponent.h"

class VOKA_ShowroomCamera;

// An area on which dragging turns the showroom's view.
class VOKA_UI_MobileDrag : public VOKA_UIComponent, public PointerHandler {
public:
    Ref<VOKA_ShowroomCamera> showroomCamera; // found in the scene

    void Created() override;
    void Drag(PointerEvent& event) override;

    FIELDS(VOKA_UIComponent)
};
