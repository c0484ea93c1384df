#pragma once
#include "engine/core/Component.h"
#include "engine/core/Fields.h"

class TextGraphic;

// The line on a mission's sign that says how to start it, as long as it can be started.
class SignHint : public Component {
public:
    Ref<TextGraphic> line;

    void Frame() override;

    FIELDS(Component, line)

private:
    enum class Hint { Unknown, None, DriveIn, PressKey, PressPad };
    Hint shown = Hint::Unknown;
};
