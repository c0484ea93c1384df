#pragma once
#include "engine/core/Component.h"
#include "engine/core/Fields.h"

class Button;

// Escape opens and closes the options, and leads back from wherever one went from there.
class MenuKey : public Component {
public:
    static constexpr int executionOrder = 1; // after the replay's panel, whose key it is while that shows

    Ref<Button> backFromControls;

    void Frame() override;

    FIELDS(Component, backFromControls)

private:
    bool replayed = false; // in the last frame
};
