#pragma once
#include "engine/core/Component.h"
#include "engine/core/Fields.h"
#include <string_view>

class TextGraphic;

// One line in the chat of the sample lobby.
class VOKA_RealtimeUIChatLine : public Component {
public:
    Ref<TextGraphic> text; // that of its node

    void Line(std::string_view chatText); // as it is written: markup has no effect

    FIELDS(Component)
};
