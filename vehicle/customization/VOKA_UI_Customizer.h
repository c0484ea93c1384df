#pragma once
#include "vehicle/customization/CustomizationWidget.h"

class Button;

// Shows one of eight panels. A button can be used when the player's vehicle has the manager in question.
class VOKA_UI_Customizer : public CustomizationWidget {
public:
    Ref<Node> paints, wheels, customization, upgrades, spoilers, sirens, decals, neons;
    Ref<Button> paintsButton, wheelsButton, customizationButton, upgradesButton, spoilersButton, sirensButton,
        decalsButton, neonsButton;

    void OpenCustomizationPanel(Ref<Node> panel);
    void CloseCustomizationPanels();

    void Frame() override;

    FIELDS(CustomizationWidget, paints, wheels, customization, upgrades, spoilers, sirens, decals, neons, paintsButton,
           wheelsButton, customizationButton, upgradesButton, spoilersButton, sirensButton, decalsButton, neonsButton)
};
