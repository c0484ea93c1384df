#include "vehicle/input_camera_hud/touch/VOKA_UI_SetMobileController.h"
#include "engine/core/Node.h"
#include "engine/ui/Dropdown.h"
#include "vehicle/core/VOKA.h"

static bool IsController(int index) { return index >= 0 && index <= int(VOKA_Settings::MobileController::Joystick); }

void VOKA_UI_SetMobileController::Enabled()
{
    const Ref<Dropdown> dropdown = node->Get<Dropdown>();
    const Ref<VOKA_Settings> settings = VOKASettings();
    if (dropdown && settings && IsController(int(settings->mobileController)))
        dropdown->SetSilently(int(settings->mobileController));
}
void VOKA_UI_SetMobileController::SetMobileController(int index)
{
    if (IsController(index)) VOKA::SetMobileController(VOKA_Settings::MobileController(index));
}
