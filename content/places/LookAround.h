#pragma once
#include "engine/core/Component.h"
#include "engine/core/Fields.h"

struct PointerEvent;

// Lets the player look around: by dragging anywhere behind the other controls, or with the right stick of a gamepad.
class LookAround : public Component {
public:
    void Created() override;
    void Frame() override;

    FIELDS(Component)

private:
    void TurnShowroom(PointerEvent& drag); // while the player's car is in it
};
