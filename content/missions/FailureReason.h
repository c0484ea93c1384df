#pragma once
#include "engine/core/Component.h"
#include "engine/core/Fields.h"
#include <string>

// On a mission: what a player who drives alone is told when he loses it. In a room the result says who won, and how.
class FailureReason : public Component {
public:
    std::string alone;

    void Enabled() override;

    FIELDS(Component, alone)
};
