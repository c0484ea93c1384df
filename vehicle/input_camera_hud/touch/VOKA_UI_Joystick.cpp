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
    if (finger == nobody) finger = event.id;
}
void VOKA_UI_Joystick::PointerUp(PointerEvent& event)
{
    if (event.id == finger) Release();
}

void VOKA_UI_Joystick::Drag(PointerEvent& event)
{
    Vec2 point;
    if (event.id != finger || !backgroundSprite) return;
    if (!PointIn(*backgroundSprite, event.position, event.pressCamera, point)) return;
    const Area pad = backgroundSprite->Rect();
    const float radius = pad.width / 2;
    if (radius <= 0) return;
    inputVector = (point - Vec2{pad.x + pad.width / 2, pad.y + pad.height / 2}) / radius;
    if (const float length = Length(inputVector); length > 1) inputVector = inputVector / length;
    if (handleSprite) handleSprite->SetAnchoredPosition(inputVector * radius);
}
