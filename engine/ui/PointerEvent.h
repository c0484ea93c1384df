#pragma once
// Presses, drags and scrolls of mouse and fingers, as components hear them.
#include "engine/core/Component.h"
#include "engine/math/Vec.h"
#include <functional>
#include <vector>

class Camera;

enum class PointerButton : uint8_t { Primary, Secondary, Middle };

struct PointerEvent {                   // tests and scripts may make their own
    int id = -1;                        // fingers 0, 1, ...; mouse -1 left, -2 right, -3 middle
    PointerButton button = PointerButton::Primary; // a finger is primary
    Vec2 position, delta;               // pixels from the bottom left, y up
    Vec2 scroll;                        // 120 per notch
    Ref<Camera> pressCamera;            // none on overlay canvases
    Ref<Node> pressed;                  // the node that got the press
};

enum class PointerKind : uint8_t {
    Enter, Exit, Down, Up, Click, BeginDrag, Drag, EndDrag, Scroll, Selected, Deselected
};

// A second base beside Component. Only what a class overrides counts as handled: an event goes to the node that was
// hit, or to the nearest above it that handles its kind, and there to every enabled handler in component order.
class PointerHandler {
public:
    virtual ~PointerHandler() = default;
    virtual void PointerEnter(PointerEvent&) {}
    virtual void PointerExit(PointerEvent&) {}
    virtual void PointerDown(PointerEvent&) {}
    virtual void PointerUp(PointerEvent&) {}
    virtual void Click(PointerEvent&) {}
    virtual void BeginDrag(PointerEvent&) {}
    virtual void Drag(PointerEvent&) {}
    virtual void EndDrag(PointerEvent&) {}
    virtual void Scroll(PointerEvent&) {}
    virtual void Selected(PointerEvent&) {}
    virtual void Deselected(PointerEvent&) {}
};
