#pragma once
#include "engine/ui/PointerEvent.h"
#include "engine/ui/UiEvent.h"

// A list of (kind, callback). It handles only the kinds in its list.
class PointerHooks : public Component, public PointerHandler {
public:
    struct Hook {
        PointerKind kind = PointerKind::Down;
        UiEvent<PointerEvent&> callback;
    };
    std::vector<Hook> hooks;            // may grow and shrink while running

    UiEvent<PointerEvent&>& On(PointerKind); // the kind's callback, made on first use
};
