#pragma once
#include "engine/core/Component.h"
#include "engine/core/Fields.h"
#include <string>
#include <string_view>

class UiGroup;

// Tells a new player the keys, as they are bound now. It fades when the player has driven off, and comes once.
class KeyHelp : public Component {
public:
    void Created() override; // builds what it shows below its node, a canvas
    void Frame() override;

    FIELDS(Component)

private:
    void AddRow(Ref<Node> rows, std::string_view keys, std::string_view meaning);

    Ref<UiGroup> panel;
    float driven = 0; // s since the player drove off
};
