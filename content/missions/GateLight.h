#pragma once
#include "engine/core/Component.h"
#include "engine/core/Fields.h"

class Renderer;

// Lights a gate by its turn: the next one stands out, later ones are there, passed ones are gone.
class GateLight : public Component {
public:
    Ref<Renderer> frame, curtain, sign; // the sign is on the map

    void Enabled() override { shown = Turn::Unknown; }
    void Frame() override;

    FIELDS(Component, frame, curtain, sign)

private:
    enum class Turn { Unknown, Passed, Next, Later };
    Turn Now() const;

    Turn shown = Turn::Unknown;
};
