#include "vehicle/input_camera_hud/hud/VOKA_UI_SetQuality.h"
#include "engine/render/Render.h"
#include "engine/ui/Dropdown.h"

void VOKA_UI_SetQuality::Enabled()
{
    if (dropdown) dropdown->SetSilently(Render::QualityLevel());
}
void VOKA_UI_SetQuality::SetQualityLevel(Ref<Dropdown> changed)
{
    if (changed) Render::SetQualityLevel(changed->Index());
}
