#pragma once
#include "engine/math/Vec.h"
#include "vehicle/customization/CustomizationWidget.h"

class Slider;

// Mixes a colour of the player's vehicle from red, green and blue; it is applied while a slider moves.
class VOKA_ColorPickerBySliders : public CustomizationWidget {
public:
    enum class ColorType { WheelSmoke, Headlights, Paint };
    ColorType colorType = ColorType::WheelSmoke;
    Colour color, oldColor;
    Ref<Slider> redSlider, greenSlider, blueSlider;

    void Enabled() override; // shows the colour in force
    void Frame() override;

    FIELDS(CustomizationWidget, colorType, redSlider, greenSlider, blueSlider)

private:
    bool ReadColour(Colour& found);
};
