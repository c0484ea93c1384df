#pragma once
#include <string>
#include <vector>

enum class AudioDevice {
    None,    // nothing is heard, sources play on
    Card,    // the system's default output
    Memory,  // each frame renders its length into Audio::rendered
};

// What holds for all sound.
struct Audio {
    static constexpr int renderRate = 48000; // samples per second, of the memory device

    static bool paused;   // sources stand still, except those that ignore it; changed by game code only
    static float volume;  // 0..1

    // Without a card this leaves a notice and answers None.
    static AudioDevice Open(AudioDevice wanted);
    static void Close();
    static AudioDevice Device();

    static std::vector<float> rendered; // left and right take turns; grows until its reader empties it
    static bool WriteRendered(const std::string& path); // as a WAV file

    static int VoicesInUse();
};
