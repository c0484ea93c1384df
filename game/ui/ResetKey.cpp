#include "game/ui/ResetKey.h"
#include "engine/core/Clock.h"
#include "engine/core/Frame.h"
#include "engine/input/Devices.h"
#include "engine/ui/ScreenOwner.h"
#include <optional>

namespace {
bool touched = false;
std::optional<uint64_t> touchedInFrame;
const AtStartFunction forgetTouch{[] { touched = false, touchedInFrame = {}; }};
} // namespace

bool ResetKey::WentDown()
{
    if (ScreenOwner::TakesKeys()) return false;
    return Keyboard::WentDown(KeyCode::R) || Gamepad::WentDown(padButton) || touchedInFrame == Clock::frame;
}

bool ResetKey::Held()
{
    return !ScreenOwner::TakesKeys() && (Keyboard::Held(KeyCode::R) || Gamepad::Held(padButton) || touched);
}

void ResetKey::PointerDown(PointerEvent&)
{
    touched = true;
    touchedInFrame = Clock::frame;
}
void ResetKey::PointerUp(PointerEvent&) { touched = false; }
void ResetKey::Disabled() { touched = false; }
