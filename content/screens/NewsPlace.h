#pragma once
#include "engine/core/Component.h"
#include "engine/core/Fields.h"

// On the panel of the news. While the player stands in a mission's ring, its sign fills the top of the picture: a
// message that comes then shows below it. Over a menu it shows at the edge, clear of the controls.
class NewsPlace : public Component {
public:
    float usual = 0, overMenu = 0; // points from the top of the screen, down negative
    float belowSign = 0;           // of the screen's height, as the sign stands in the picture

    void Enabled() override;
    void Frame() override;

    FIELDS(Component, usual, overMenu, belowSign)
};
