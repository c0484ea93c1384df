#pragma once

// Keeps the player's key bindings in the preference store.
struct VOKA_RebindSaveLoad {
    static constexpr const char* prefKey = "rebinds";

    static void Save();
    static void Load();
    static void Forget(); // the usual keys are back
};
