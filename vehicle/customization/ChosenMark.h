#pragma once
#include "vehicle/customization/CustomizationWidget.h"

// Shows a mark while the player's vehicle wears what the customization button on the same node offers; on a tab, while
// its panel is open.
class ChosenMark : public CustomizationWidget {
public:
    Ref<Node> mark;
    Ref<Node> panel; // of a tab

    bool IsChosen();

    void AfterFrame() override;

    FIELDS(CustomizationWidget, mark, panel)
};
