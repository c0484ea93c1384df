#pragma once
#include "engine/core/Component.h"
#include "engine/core/Fields.h"

// The way from the online demos back to the menu, whose own back button is hidden there: it would leave the
// connection open and the lobby on the screen.
class OnlineDemoExit : public Component {
public:
    void Leave();

    FIELDS(Component)
};
