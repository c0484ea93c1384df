#include "engine/input/Devices.h"
#include "engine/input/DeviceState.h"

namespace {
// Keys that write, mark or move the caret. Enter, Escape and the function keys stay readable in a text field.
bool WritesText(KeyCode key)
{
    if (key >= KeyCode::F1 && key <= KeyCode::F12) return false;
    switch (key) {
    case KeyCode::None:
    case KeyCode::Enter:
    case KeyCode::KeypadEnter:
    case KeyCode::Escape:
    case KeyCode::PageUp:
    case KeyCode::PageDown:
    case KeyCode::PrintScreen: return false;
    default: return true;
    }
}

const ControlState* Readable(KeyCode key)
{
    const DeviceState& devices = DeviceState::Get();
    if (key == KeyCode::None || key >= KeyCode::Count || ((devices.typing || devices.keyboardRests) && WritesText(key)))
        return nullptr;
    return &devices.control[controls::keyboard + int(key)];
}
const ControlState* Readable(int mouseButton)
{
    if (mouseButton < 0 || mouseButton >= controls::mouseButtons) return nullptr;
    return &DeviceState::Get().control[controls::mouse + mouseButton];
}
const ControlState* Readable(std::string_view padControl)
{
    char path[64] = "Gamepad/";
    if (padControl.size() > sizeof path - 9) return nullptr;
    padControl.copy(path + 8, padControl.size());
    const ControlPath found = FindControl({path, padControl.size() + 8});
    return found.shape == ControlPath::Single ? &DeviceState::Get().control[found.control] : nullptr;
}
bool WentDown(const ControlState* c) { return c && c->wentDown; }
bool Held(const ControlState* c) { return c && c->Held(); }
bool WentUp(const ControlState* c) { return c && c->wentUp; }
} // namespace

bool Keyboard::WentDown(KeyCode key) { return ::WentDown(Readable(key)); }
bool Keyboard::Held(KeyCode key) { return ::Held(Readable(key)); }
bool Keyboard::WentUp(KeyCode key) { return ::WentUp(Readable(key)); }
bool Keyboard::AnyHeld()
{
    const DeviceState& devices = DeviceState::Get();
    for (int i = controls::keyboard; i < controls::mouse; ++i)
        if (devices.control[i].Held()) return true;
    return false;
}

bool Mouse::Present() { return DeviceState::Get().mousePresent; }
Vec2 Mouse::Position() { return DeviceState::Get().mousePosition; }
Vec2 Mouse::Movement() { return DeviceState::Get().mouseMovement; }
float Mouse::Scroll() { return DeviceState::Get().scroll; }
bool Mouse::WentDown(int button) { return ::WentDown(Readable(button)); }
bool Mouse::Held(int button) { return ::Held(Readable(button)); }
bool Mouse::WentUp(int button) { return ::WentUp(Readable(button)); }

bool Gamepad::Present() { return !Layout().empty(); }
std::string_view Gamepad::Layout() { return DeviceState::Get().padLayout; }
Vec2 Gamepad::LeftStick() { return DeviceState::Get().Read({ControlPath::Both, controls::LeftStickUp}); }
Vec2 Gamepad::RightStick() { return DeviceState::Get().Read({ControlPath::Both, controls::RightStickUp}); }
float Gamepad::Value(std::string_view control)
{
    if (const ControlState* c = Readable(control)) return c->Shown();
    if (control == "leftStick/x") return LeftStick().x;
    if (control == "leftStick/y") return LeftStick().y;
    if (control == "rightStick/x") return RightStick().x;
    if (control == "rightStick/y") return RightStick().y;
    return 0;
}
bool Gamepad::WentDown(std::string_view control) { return ::WentDown(Readable(control)); }
bool Gamepad::Held(std::string_view control) { return ::Held(Readable(control)); }
bool Gamepad::WentUp(std::string_view control) { return ::WentUp(Readable(control)); }

bool LayoutIs(std::string_view layout, std::string_view base)
{
    return layout == base || (layout == "DualSenseGamepadHID" && base == "Gamepad");
}

bool TouchScreen::Present() { return DeviceState::Get().touchPresent; }
bool TouchScreen::PrimaryPressed() { return DeviceState::Get().PrimaryPressed(); }

bool Accelerometer::Present() { return DeviceState::Get().tiltPresent; }
bool Accelerometer::Enabled() { return Present() && DeviceState::Get().tiltEnabled; }
void Accelerometer::Enable(bool on) { DeviceState::Get().tiltEnabled = on; }
float Accelerometer::X() { return Enabled() ? DeviceState::Get().tilt : 0; }
