#include "vehicle/input_camera_hud/input/VOKA_UI_RebindInputReset.h"
#include "vehicle/input_camera_hud/input/VOKA_UI_RebindInput.h"

void VOKA_UI_RebindInputReset::OnClick()
{
    for (const Ref<VOKA_UI_RebindInput>& row : rebindInputs)
        if (row) row->ResetToDefault();
}
