#pragma once
#include "vehicle/replay/VOKA_Recorder.h"
#include <string>
#include <string_view>
#include <vector>

// The older recorder's files: one JSON text for each record, in the folder Replays.
struct VOKA_RecordIO {
    static void Save(const VOKA_Recorder::RecordedClip& clip);
    static std::vector<VOKA_Recorder::RecordedClip> LoadAll(); // skips what is no whole record
    static bool Exists(std::string_view recordName);
};
