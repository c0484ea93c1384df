#include "engine/input/Devices.h"
#include <cctype>

namespace {
struct Names {
    const char* path;  // in bindings, whatever the case
    const char* shown; // to players
};
// clang-format off
constexpr Names names[] = {
    {"none", "None"},
    {"a", "A"}, {"b", "B"}, {"c", "C"}, {"d", "D"}, {"e", "E"}, {"f", "F"}, {"g", "G"}, {"h", "H"}, {"i", "I"},
    {"j", "J"}, {"k", "K"}, {"l", "L"}, {"m", "M"}, {"n", "N"}, {"o", "O"}, {"p", "P"}, {"q", "Q"}, {"r", "R"},
    {"s", "S"}, {"t", "T"}, {"u", "U"}, {"v", "V"}, {"w", "W"}, {"x", "X"}, {"y", "Y"}, {"z", "Z"},
    {"0", "0"}, {"1", "1"}, {"2", "2"}, {"3", "3"}, {"4", "4"}, {"5", "5"}, {"6", "6"}, {"7", "7"}, {"8", "8"},
    {"9", "9"},
    {"f1", "F1"}, {"f2", "F2"}, {"f3", "F3"}, {"f4", "F4"}, {"f5", "F5"}, {"f6", "F6"}, {"f7", "F7"}, {"f8", "F8"},
    {"f9", "F9"}, {"f10", "F10"}, {"f11", "F11"}, {"f12", "F12"},
    {"space", "Space"}, {"enter", "Enter"}, {"escape", "Escape"}, {"tab", "Tab"}, {"backspace", "Backspace"},
    {"insert", "Insert"}, {"delete", "Delete"}, {"home", "Home"}, {"end", "End"}, {"pageUp", "Page Up"},
    {"pageDown", "Page Down"},
    {"leftArrow", "Left"}, {"rightArrow", "Right"}, {"upArrow", "Up"}, {"downArrow", "Down"},
    {"leftShift", "Left Shift"}, {"rightShift", "Right Shift"}, {"leftCtrl", "Left Ctrl"}, {"rightCtrl", "Right Ctrl"},
    {"leftAlt", "Left Alt"}, {"rightAlt", "Right Alt"}, {"leftSuper", "Left Super"}, {"rightSuper", "Right Super"},
    {"capsLock", "Caps Lock"}, {"numLock", "Num Lock"}, {"scrollLock", "Scroll Lock"}, {"printScreen", "Print"},
    {"pause", "Pause"}, {"menu", "Menu"},
    {"minus", "-"}, {"equals", "="}, {"leftBracket", "["}, {"rightBracket", "]"}, {"backslash", "\\"},
    {"semicolon", ";"}, {"quote", "'"}, {"backquote", "`"}, {"comma", ","}, {"period", "."}, {"slash", "/"},
    {"less", "<"},
    {"keypad0", "Keypad 0"}, {"keypad1", "Keypad 1"}, {"keypad2", "Keypad 2"}, {"keypad3", "Keypad 3"},
    {"keypad4", "Keypad 4"}, {"keypad5", "Keypad 5"}, {"keypad6", "Keypad 6"}, {"keypad7", "Keypad 7"},
    {"keypad8", "Keypad 8"}, {"keypad9", "Keypad 9"}, {"keypadPlus", "Keypad +"}, {"keypadMinus", "Keypad -"},
    {"keypadMultiply", "Keypad *"}, {"keypadDivide", "Keypad /"}, {"keypadPeriod", "Keypad ."},
    {"keypadEnter", "Keypad Enter"}, {"keypadEquals", "Keypad ="},
};
// clang-format on
static_assert(std::size(names) == size_t(KeyCode::Count));

bool SameWord(std::string_view a, std::string_view b)
{
    if (a.size() != b.size()) return false;
    for (size_t i = 0; i < a.size(); ++i)
        if (std::tolower(uint8_t(a[i])) != std::tolower(uint8_t(b[i]))) return false;
    return true;
}
} // namespace

std::string_view KeyName(KeyCode key) { return key < KeyCode::Count ? names[int(key)].shown : names[0].shown; }

std::string_view KeyPath(KeyCode key) { return key < KeyCode::Count ? names[int(key)].path : names[0].path; }

KeyCode KeyNamed(std::string_view name)
{
    for (int i = 1; i < int(KeyCode::Count); ++i)
        if (SameWord(name, names[i].path) || SameWord(name, names[i].shown)) return KeyCode(i);
    return KeyCode::None;
}
