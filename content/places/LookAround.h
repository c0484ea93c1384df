#pragma once
#include "engine/core/Component.h"
#include "engine/core/Fields.h"

// Lets the player look around: by dragging anywhere behind the other controls, or with the right stick of a gamepad.
class LookAround : public Component {
public:
    void Created() override;
    void Frame() override;

    FIELDS(Component)
};
