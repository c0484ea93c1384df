#pragma once
#include "engine/ui/PointerEvent.h"

// What puts the player's car back on its wheels: R, the pad's B, or the button that this sits on.
class ResetKey : public Component, public PointerHandler {
public:
    static constexpr std::string_view padButton = "buttonEast";
    static bool WentDown();
    static bool Held();

    void PointerDown(PointerEvent&) override;
    void PointerUp(PointerEvent&) override;
    void Disabled() override;
};
