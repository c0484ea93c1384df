#include "engine/audio/Audio.h"

#include "engine/audio/Output.h"
#include "engine/audio/Voices.h"
#include "engine/core/Frame.h"
#include "engine/core/Log.h"

namespace {

AudioDevice device = AudioDevice::None;

AtStartFunction startAudio{[] {
    Audio::paused = false;
    Audio::volume = 1;
}};
[[maybe_unused]] const bool stepped = (AtPhase(Phase::Sound, Voices::Step), true);

} // namespace

AudioDevice Audio::Open(AudioDevice wanted)
{
    Close();
    if (wanted == AudioDevice::Card && output::OpenCard()) device = wanted;
    if (wanted == AudioDevice::Memory && output::OpenMemory(renderRate)) device = wanted;
    if (device != wanted) Notice("No sound device could be opened: the game runs without sound.");
    return device;
}

void Audio::Close()
{
    Voices::Silence();
    output::Close();
    device = AudioDevice::None;
}

AudioDevice Audio::Device() { return device; }

int Audio::VoicesInUse() { return Voices::InUse(); }
