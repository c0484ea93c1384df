#include "vehicle/input_camera_hud/hud/VOKA_UISliderTextReader.h"
#include "engine/core/Node.h"
#include "engine/ui/Slider.h"
#include "engine/ui/TextGraphic.h"
#include "vehicle/input_camera_hud/hud/ShortText.h"

void VOKA_UISliderTextReader::Created()
{
    if (!slider) slider = node->InParents<Slider>();
    if (!text) text = node->InTree<TextGraphic>(Which::All);
}
void VOKA_UISliderTextReader::Frame()
{
    if (slider && text) text->SetText(ShortText().Number(slider->Value(), 1));
}
