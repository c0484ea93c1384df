#pragma once
#include "engine/ui/Button.h"

// Presses the button "Back to the demos" of the present scene, for who can't point at it.
class WayToDemos : public Component {
public:
    Ref<Button> action; // of a menu; shown in demos only

    static Ref<Button> ButtonOnScreen(); // none outside the demos
    void Enabled() override;
    void Leave();

    FIELDS(Component, action)
};

void AddWayToDemos(Ref<Node> menu, Ref<Button> action);
