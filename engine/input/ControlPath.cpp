#include "engine/input/ControlPath.h"
#include "engine/input/DeviceState.h"

namespace {
// In the order of controls::Pad.
constexpr std::string_view padNames[] = {
    "buttonSouth",    "buttonNorth",     "buttonEast",    "buttonWest",      "start",           "select",
    "leftShoulder",   "rightShoulder",   "leftTrigger",   "rightTrigger",    "leftStickPress",  "rightStickPress",
    "dpad/up",        "dpad/down",       "dpad/left",     "dpad/right",      "leftStick/up",    "leftStick/down",
    "leftStick/left", "leftStick/right", "rightStick/up", "rightStick/down", "rightStick/left", "rightStick/right"};
static_assert(std::size(padNames) == controls::Count - controls::pad);

constexpr std::string_view mouseNames[] = {"leftButton", "rightButton", "middleButton", "backButton", "forwardButton"};

ControlPath FindPad(std::string_view name)
{
    if (name == "leftTriggerButton") name = "leftTrigger";
    if (name == "rightTriggerButton") name = "rightTrigger";
    for (size_t i = 0; i < std::size(padNames); ++i)
        if (padNames[i] == name) return {ControlPath::Single, int16_t(controls::pad + i)};
    constexpr std::pair<std::string_view, int> groups[] = {
        {"dpad", controls::DpadUp}, {"leftStick", controls::LeftStickUp}, {"rightStick", controls::RightStickUp}};
    for (const auto& [group, up] : groups) {
        if (!name.starts_with(group)) continue;
        const std::string_view rest = name.substr(group.size());
        if (rest.empty()) return {ControlPath::Both, int16_t(up)};
        if (rest == "/x") return {ControlPath::AxisX, int16_t(up)};
        if (rest == "/y") return {ControlPath::AxisY, int16_t(up)};
    }
    return {};
}

ControlPath FindMouse(std::string_view name)
{
    for (size_t i = 0; i < std::size(mouseNames); ++i)
        if (mouseNames[i] == name) return {ControlPath::Single, int16_t(controls::mouse + i)};
    if (name == "delta") return {ControlPath::MouseMove};
    if (name == "delta/x") return {ControlPath::MouseMoveX};
    if (name == "delta/y") return {ControlPath::MouseMoveY};
    if (name == "scroll") return {ControlPath::MouseScroll};
    return {};
}
} // namespace

ControlPath FindControl(std::string_view path)
{
    const size_t slash = path.find('/');
    if (slash == path.npos) return {};
    const std::string_view device = path.substr(0, slash), name = path.substr(slash + 1);
    if (device == "Keyboard") {
        const KeyCode key = KeyNamed(name);
        if (key == KeyCode::None) return {};
        return {ControlPath::Single, int16_t(controls::keyboard + int(key))};
    }
    if (device == "Mouse") return FindMouse(name);
    if (LayoutIs(device, "Gamepad")) return FindPad(name);
    return {};
}

std::string PathOf(int control)
{
    if (control >= controls::pad) return "Gamepad/" + std::string(padNames[control - controls::pad]);
    if (control >= controls::mouse) return "Mouse/" + std::string(mouseNames[control - controls::mouse]);
    return "Keyboard/" + std::string(KeyPath(KeyCode(control - controls::keyboard)));
}
