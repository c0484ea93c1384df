#include "vehicle/input_camera_hud/touch/VOKA_UIController.h"
#include "engine/core/Clock.h"
#include "engine/core/Node.h"
#include "engine/math/Numbers.h"
#include "engine/ui/Button.h"

void VOKA_UIController::Created() { button = node->Get<Button>(); }

void VOKA_UIController::Frame()
{
    if (button && !button->IsInteractable()) return Release();
    input = Clamp01(input + Clock::deltaTime * (isPressing ? sensitivity : -gravity));
}
