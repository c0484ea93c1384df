#pragma once

enum class VOKA_ReplayStartResult {
    Started,
    NoDirector,
    Multiplayer, // the player is in a network room
    BufferTooShort,
    AlreadyActive,
    PhotoModeActive,
    LegacyRecorderBusy,
    Failed
};
