#include "vehicle/input_camera_hud/touch/VOKA_UI_Joystick.h"
#include "engine/core/Node.h"
#include "engine/ui/Canvas.h"

void VOKA_UI_Joystick::Release()
{
    finger = nobody;
    inputVector = {};
    if (handleSprite) handleSprite->SetAnchoredPosition({});
}

void VOKA_UI_Joystick::PointerDown(PointerEvent& event)
{
    if (finger != nobody) return;
    finger = event.id;
    if (!backgroundSprite) return;
    const Area pad = backgroundSprite->Rect();
    const Vec3 middle{pad.x + pad.width / 2, pad.y + pad.height / 2, 0};
    joystickPosition = ScreenPoint(backgroundSprite->node->PointToWorld(middle), CameraOf(event));
}
void VOKA_UI_Joystick::PointerUp(PointerEvent& event)
{
    if (event.id == finger) Release();
}

void VOKA_UI_Joystick::Drag(PointerEvent& event)
{
    Vec2 point, middle;
    if (event.id != finger || !backgroundSprite) return;
    if (!PointIn(*backgroundSprite, event.position, CameraOf(event), point) ||
        !PointIn(*backgroundSprite, joystickPosition, CameraOf(event), middle))
        return;
    const float radius = backgroundSprite->Rect().width / 2;
    if (radius <= 0) return;
    inputVector = (point - middle) / radius;
    if (const float length = Length(inputVector); length > 1) inputVector = inputVector / length;
    if (handleSprite) handleSprite->SetAnchoredPosition(inputVector * radius);
}
