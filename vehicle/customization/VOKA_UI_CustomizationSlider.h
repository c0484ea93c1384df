#pragma once
#include "vehicle/customization/CustomizationWidget.h"

class Slider;
class TextGraphic;

// A slider for one tuning value of the player's vehicle.
class VOKA_UI_CustomizationSlider : public CustomizationWidget {
public:
    enum class CustomizationClass {
        Cambers_Front,
        Cambers_Rear,
        SuspensionSprings_Front,
        SuspensionSprings_Rear,
        SuspensionDistances_Front,
        SuspensionDistances_Rear,
        SuspensionDampers_Front,
        SuspensionDampers_Rear,
        SuspensionTargets_Front,
        SuspensionTargets_Rear
    };
    CustomizationClass customizationClass = CustomizationClass::Cambers_Front;
    Ref<Slider> slider; // the one on its own object
    Ref<TextGraphic> sliderValue;

    void OnSlider();

    void Created() override;
    void Enabled() override; // shows what is in force

    FIELDS(CustomizationWidget, customizationClass, slider, sliderValue)

private:
    void ShowValue();
};
