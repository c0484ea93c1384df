#pragma once
#include "engine/core/Component.h"

// In which state the play in a gameplay scene is. The player drives only while it is Started.
class TARV_GameStates : public Component {
public:
    enum class GameState { Stopped, Countdown, Paused, Started };

    GameState gameState = GameState::Stopped;

    static const char* Name(GameState state)
    {
        constexpr const char* names[] = {"Stopped", "Countdown", "Paused", "Started"};
        return unsigned(state) < 4 ? names[int(state)] : "Unknown";
    }

    FIELDS(Component, gameState)
};
