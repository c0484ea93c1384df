#pragma once
#include "game/core/TARV.h"
#include <string>

// The framework's log with the speaker's name in front of each line.
struct NamedLog {
    std::string_view name; // "TARV Gameplay Manager"

    void Tell(std::string_view text) const { TARV::DebugLog(Line(text)); }
    void Warn(std::string_view text) const { TARV::DebugLogWarning(Line(text)); }
    void Fail(std::string_view text) const { TARV::DebugLogError(Line(text)); }
    std::string Line(std::string_view text) const { return std::string(name).append(": ").append(text); }
};

inline constexpr NamedLog gameplayLog{"TARV Gameplay Manager"}, saveLog{"TARV Save Manager"},
    networkLog{"TARV Network Manager"};
