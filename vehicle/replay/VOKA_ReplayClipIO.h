#pragma once
#include <string>
#include <vector>

// Clip files in the folder VOKA_Replays.
struct VOKA_ReplayClipIO {
    static std::vector<std::string> List() { return {}; } // paths, newest first
};
