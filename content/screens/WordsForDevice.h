#pragma once
#include "engine/core/Component.h"
#include "engine/core/Fields.h"
#include <string>

class TextGraphic;

// On a text that names keys: who plays with a gamepad reads of its buttons.
class WordsForDevice : public Component {
public:
    std::string keys;
    std::string pad; // "{buttonSouth} presses": a control in braces reads as it is written on the pad

    void Started() override;
    void Frame() override;

    FIELDS(Component, keys, pad)

private:
    bool shownForPad = false;
};
