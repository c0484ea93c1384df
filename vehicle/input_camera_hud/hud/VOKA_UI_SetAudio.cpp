#include "vehicle/input_camera_hud/hud/VOKA_UI_SetAudio.h"
#include "engine/audio/Audio.h"
#include "engine/ui/Dropdown.h"

void VOKA_UI_SetAudio::Enabled()
{
    if (dropdown) dropdown->SetSilently(Audio::paused ? 1 : 0);
}
void VOKA_UI_SetAudio::SetAudio(Ref<Dropdown> changed)
{
    if (changed) Audio::paused = changed->Index() == 1;
}
