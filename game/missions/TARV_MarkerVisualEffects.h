#pragma once
#include "engine/math/Vec.h"
#include "game/core/ATARV_Component.h"

class Material;
class Renderer;

// Colours the shapes of a marker by what it is ready for.
class TARV_MarkerVisualEffects : public ATARV_Component {
public:
    enum class MarkerState { Available, Cooldown, WaitingPlayers, InProgress, Disabled };

    std::vector<Ref<Renderer>> renderers;
    Colour colorAvailable{0, 1, 1, 1}, colorCooldown{1, 0, 0, 1}, colorWaiting{1, 0.67f, 0, 1},
        colorDisabled{0.5f, 0.5f, 0.5f, 1}, colorInProgress{0.6f, 0.2f, 0.8f, 1};
    MarkerState currentState = MarkerState::Available;

    Colour ColorOf(MarkerState state) const;
    void SetMarkerState(MarkerState state);

    void Created() override;

    FIELDS(ATARV_Component, renderers, colorAvailable, colorCooldown, colorWaiting, colorDisabled, colorInProgress)

private:
    void ApplyColor();
};
