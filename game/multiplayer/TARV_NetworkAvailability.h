#pragma once
#include <string>

// Whether online play is possible, without any effect.
struct TARV_NetworkAvailability {
    static bool IsInstalled() { return true; } // the build has a client for it
    static bool IsConfigured();                // the settings name the game to the service
    static bool IsInRoom();                    // connected, ready and with others
    static std::string NoServiceHint();        // where a service is looked for, and what provides one
    static bool ShouldStartOnline(bool savedPreference) { return savedPreference && IsConfigured(); }
};
