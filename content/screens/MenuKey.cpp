#include "content/screens/MenuKey.h"
#include "engine/core/Node.h"
#include "engine/input/Devices.h"
#include "engine/ui/Button.h"
#include "vehicle/input_camera_hud/camera/VOKA_PhotoMode.h"
#include "vehicle/input_camera_hud/camera/VOKA_UI_PhotoMode.h"
#include "vehicle/input_camera_hud/input/VOKA_InputManager.h"
#include "vehicle/replay/VOKA_ReplayDirector.h"
#include <utility>

void MenuKey::Frame()
{
    const bool leavesReplay = std::exchange(replayed, VOKA_ReplayDirector::IsActive) && !VOKA_PhotoMode::IsActive;
    if (leavesReplay || !Keyboard::WentDown(KeyCode::Escape) || VOKA_InputManager::IsTypingInInputField()) return;
    for (const Ref<Button>& button : back)
        if (button && button->node->ActiveInTree()) return button->click.Raise();
    if (VOKA_PhotoMode::IsActive) node->Get<VOKA_UI_PhotoMode>()->TogglePhotoMode();
    else VOKA_InputManager::Instance()->Options();
}
