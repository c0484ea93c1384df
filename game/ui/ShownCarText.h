#pragma once
#include "game/core/ATARV_Component.h"

class TextGraphic;

// Says in words which car the garage shows, and the figures behind its bars.
class ShownCarText : public ATARV_Component {
public:
    Ref<TextGraphic> nameText;  // "Sport Coupe"
    Ref<TextGraphic> placeText; // "4 / 4"
    Ref<TextGraphic> torqueText, speedText;

    void Frame() override;

    FIELDS(ATARV_Component, nameText, placeText, torqueText, speedText)
};
