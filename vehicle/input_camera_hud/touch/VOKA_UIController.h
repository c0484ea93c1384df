#pragma once
#include "engine/ui/PointerEvent.h"
#include "vehicle/input_camera_hud/hud/VOKA_UIComponent.h"

class Button;

// A pedal for the finger: its value rises while it is held and falls when it is let go.
class VOKA_UIController : public VOKA_UIComponent, public PointerHandler {
public:
    Ref<Button> button;                 // on the same object, if there is one
    float input = 0;                    // 0..1
    float sensitivity = 5, gravity = 5; // a second, rising and falling
    bool isPressing = false;
    Ref<VOKA_UIController> opposite; // a thumb that slides over from there changes sides

    void Created() override;
    void Enabled() override { Release(); }
    void Disabled() override { Release(); }
    void Frame() override;
    void PointerDown(PointerEvent& event) override { finger = event.id, isPressing = true; }
    void PointerEnter(PointerEvent& event) override;
    void PointerUp(PointerEvent& event) override; // also of a thumb that has left

    FIELDS(VOKA_UIComponent, sensitivity, gravity, opposite)

private:
    void Release() { input = 0, isPressing = false; }
    bool LetGo(int byFinger);
    int finger = 0; // the last one that came
};
