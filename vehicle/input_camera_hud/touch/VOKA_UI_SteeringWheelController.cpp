#include "vehicle/input_camera_hud/touch/VOKA_UI_SteeringWheelController.h"
#include "engine/core/Clock.h"
#include "engine/core/Node.h"
#include "engine/math/Rotation.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Graphic.h"
#include "engine/ui/PointerHooks.h"
#include "engine/ui/UiGroup.h"

static float DegreesFromUp(Vec2 direction) // clockwise, -180..180
{
    return std::atan2(direction.x, direction.y) * radiansToDegrees;
}

void VOKA_UI_SteeringWheelController::SteeringWheelInit()
{
    steeringWheelTexture = node->Get<Image>();
    if (!steeringWheelTexture) return;
    steeringWheelRect = &steeringWheelTexture->Rect();
    steeringWheelCanvasGroup = node->Get<UiGroup>();
    SteeringWheelEventsInit();
}

void VOKA_UI_SteeringWheelController::SteeringWheelEventsInit()
{
    eventTrigger = node->Get<PointerHooks>();
    if (!eventTrigger) return;
    eventTrigger->On(PointerKind::Down).Add<&VOKA_UI_SteeringWheelController::OnPress>(this);
    eventTrigger->On(PointerKind::Drag).Add<&VOKA_UI_SteeringWheelController::OnDrag>(this);
    eventTrigger->On(PointerKind::EndDrag).Add<&VOKA_UI_SteeringWheelController::OnRelease>(this);
    eventTrigger->On(PointerKind::Up).Add<&VOKA_UI_SteeringWheelController::OnRelease>(this); // a tap never drags
}

void VOKA_UI_SteeringWheelController::LetGo()
{
    finger = nobody;
    steeringWheelPressed = false;
    input = 0;
}

void VOKA_UI_SteeringWheelController::OnPress(PointerEvent& event)
{
    if (finger != nobody) return;
    finger = event.id;
    steeringWheelPressed = true;
    steeringWheelCenter = ScreenPoint(node->Position(), event.pressCamera); // the player may have moved it
    steeringWheelTouchPos = event.position;
    steeringWheelTempAngle = DegreesFromUp(steeringWheelTouchPos - steeringWheelCenter);
}
void VOKA_UI_SteeringWheelController::OnDrag(PointerEvent& event)
{
    if (event.id == finger) steeringWheelTouchPos = event.position;
}
void VOKA_UI_SteeringWheelController::OnRelease(PointerEvent& event)
{
    if (event.id != finger) return;
    finger = nobody;
    steeringWheelPressed = false;
}

void VOKA_UI_SteeringWheelController::AfterFrame()
{
    if (!steeringWheelTexture) return;
    SteeringWheelControlling();
    input = GetSteeringWheelInput();
}

void VOKA_UI_SteeringWheelController::SteeringWheelControlling()
{
    Show(node, steeringWheelCanvasGroup && steeringWheelRect);
    if (!steeringWheelCanvasGroup || !steeringWheelRect) return;
    if (steeringWheelPressed) FollowFinger();
    else if (!Nearly(steeringWheelAngle, 0)) {
        if (std::fabs(steeringWheelResetPosSpeed) > std::fabs(steeringWheelAngle)) {
            steeringWheelAngle = 0;
            return; // the picture follows with the next frame
        }
        steeringWheelAngle = MoveTowards(steeringWheelAngle, 0, steeringWheelResetPosSpeed * Clock::deltaTime * 100);
    }
    const Quat turned = Euler(0, 0, -steeringWheelAngle);
    if (!Identical(turned, node->LocalRotation())) node->SetLocalRotation(turned);
}

void VOKA_UI_SteeringWheelController::FollowFinger()
{
    const Vec2 arm = steeringWheelTouchPos - steeringWheelCenter;
    steeringWheelNewAngle = DegreesFromUp(arm);
    if (Length(arm) > steeringWheelCenterDeadZoneRadius)
        steeringWheelAngle += AngleBetween(steeringWheelTempAngle, steeringWheelNewAngle);
    steeringWheelAngle = Clamp(steeringWheelAngle, -steeringWheelMaximumsteerAngle, steeringWheelMaximumsteerAngle);
    steeringWheelTempAngle = steeringWheelNewAngle;
}

float VOKA_UI_SteeringWheelController::GetSteeringWheelInput() const
{
    return float(RoundToInt(double(steeringWheelAngle / steeringWheelMaximumsteerAngle * 100))) / 100;
}
