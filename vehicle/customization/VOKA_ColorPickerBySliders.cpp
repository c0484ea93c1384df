#include "vehicle/customization/VOKA_ColorPickerBySliders.h"
#include "engine/ui/Slider.h"
#include "vehicle/customization/VOKA_Customizer.h"
#include "vehicle/customization/VOKA_VehicleUpgrade_CustomizationManager.h"
#include "vehicle/customization/VOKA_VehicleUpgrade_PaintManager.h"

bool VOKA_ColorPickerBySliders::ReadColour(Colour& found)
{
    const Ref<VOKA_Customizer> customizer = Customizer();
    if (!customizer) return false;
    if (colorType == ColorType::Paint) {
        found = customizer->GetLoadout().paint;
        return bool(customizer->PaintManager());
    }
    const auto tuning = customizer->CustomizationManager();
    if (!tuning || !tuning->customizationData) return false;
    found = colorType == ColorType::Headlights ? tuning->customizationData->headlightColor
                                               : tuning->customizationData->wheelSmokeColor;
    return true;
}

void VOKA_ColorPickerBySliders::Enabled()
{
    if (!redSlider || !greenSlider || !blueSlider || !ReadColour(color)) return;
    redSlider->SetSilently(color.r);
    greenSlider->SetSilently(color.g);
    blueSlider->SetSilently(color.b);
    oldColor = color = {redSlider->Value(), greenSlider->Value(), blueSlider->Value(), 1}; // nothing was picked yet
}

void VOKA_ColorPickerBySliders::Frame()
{
    if (!redSlider || !greenSlider || !blueSlider) return;
    color = {redSlider->Value(), greenSlider->Value(), blueSlider->Value(), 1};
    const Ref<VOKA_Customizer> customizer = Customizer();
    if (!customizer) return;
    if (Same(color, oldColor)) return;
    oldColor = color;
    if (colorType == ColorType::Paint) {
        if (const auto paints = customizer->PaintManager()) paints->Paint(color);
    } else if (const auto tuning = customizer->CustomizationManager()) {
        if (colorType == ColorType::Headlights) tuning->SetHeadlightsColor(color);
        else tuning->SetSmokeColor(color);
    }
}
