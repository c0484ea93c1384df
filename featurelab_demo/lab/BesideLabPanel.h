#pragma once
#include "engine/core/Component.h"

class VOKA_FeatureLabUI;

// On a bar in the middle of the screen: while the lab's panel is open, the bar moves into the room that is left and
// shrinks to fit it.
class BesideLabPanel : public Component {
public:
    Ref<VOKA_FeatureLabUI> lab;

    void AfterFrame() override;

    FIELDS(Component, lab)
};
