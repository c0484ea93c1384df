#include "vehicle/input_camera_hud/touch/VOKA_UIController.h"
#include "engine/core/Clock.h"
#include "engine/core/Node.h"
#include "engine/math/Numbers.h"
#include "engine/ui/Button.h"
#include <utility>

void VOKA_UIController::Created() { button = node->Get<Button>(); }

bool VOKA_UIController::LetGo(int byFinger) { return finger == byFinger && std::exchange(isPressing, false); }

void VOKA_UIController::PointerEnter(PointerEvent& event)
{
    if (opposite && opposite->LetGo(event.id)) PointerDown(event);
}
void VOKA_UIController::PointerUp(PointerEvent& event)
{
    LetGo(event.id);
    if (opposite) opposite->LetGo(event.id);
}

void VOKA_UIController::Frame()
{
    if (button && !button->IsInteractable()) return Release();
    input = Clamp01(input + Clock::deltaTime * (isPressing ? sensitivity : -gravity));
}
