#pragma once
#include "engine/core/Component.h"
#include "engine/core/Fields.h"

class Button;

// Escape opens and closes the options, and leads back from wherever one went from there.
class MenuKey : public Component {
public:
    Ref<Button> backFromControls;

    void Frame() override;

    FIELDS(Component, backFromControls)
};
