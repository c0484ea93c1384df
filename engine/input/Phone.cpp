#include "engine/input/Phone.h"
#include "engine/core/Clock.h"
#include "engine/input/DeviceState.h"
#include "engine/input/Screen.h"
#include "engine/math/Numbers.h"

namespace {
void TiltByKeys()
{
    constexpr float farthest = 0.5f; // g
    constexpr float speed = 1.5f;    // g/s
    DeviceState& devices = DeviceState::Get();
    const auto held = [&](KeyCode key) { return devices.control[controls::keyboard + int(key)].Held() ? 1.f : 0.f; };
    const float wanted = (held(KeyCode::Right) - held(KeyCode::Left)) * farthest;
    devices.tilt = MoveTowards(devices.tilt, wanted, speed * Clock::unscaledDelta);
}
} // namespace

void StandInForPhone()
{
    DeviceState& devices = DeviceState::Get();
    devices.touchPresent = devices.tiltPresent = true;
    devices.standIn = TiltByKeys;
    Screen::hasNotch = true;
}
