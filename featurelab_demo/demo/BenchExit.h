#pragma once
#include "engine/core/Component.h"
#include "engine/core/Fields.h"

// The way back to the demo menu from a bench, whose panels cover the menu's own button. Escape and the pad's Start lead
// there, too.
class BenchExit : public Component {
public:
    static constexpr int executionOrder = 1; // over the bench's panels

    void Started() override;
    void DrawPanel(Panel& panel) override;
    void Leave();

    FIELDS(Component)
};
