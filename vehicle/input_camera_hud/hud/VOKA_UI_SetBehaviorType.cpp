#include "vehicle/input_camera_hud/hud/VOKA_UI_SetBehaviorType.h"
#include "engine/core/Node.h"
#include "engine/ui/Dropdown.h"
#include "vehicle/core/VOKA.h"

void VOKA_UI_SetBehaviorType::Enabled()
{
    const Ref<Dropdown> dropdown = node->Get<Dropdown>();
    const Ref<VOKA_Settings> settings = VOKASettings();
    if (dropdown && settings) dropdown->SetSilently(settings->overrideBehavior ? settings->behaviorSelectedIndex : 0);
}
void VOKA_UI_SetBehaviorType::SetBehaviorType(int index) { VOKA::SetBehavior(index); }
