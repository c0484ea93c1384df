#include "content/sounds/Sounds.h"

#include "content/sounds/EngineLoop.h"
#include "content/sounds/Music.h"
#include "content/sounds/VehicleSounds.h"
#include "engine/audio/Clip.h"
#include "engine/audio/Mixer.h"
#include "engine/core/Assets.h"
#include "engine/core/Jobs.h"
#include "vehicle/core/VOKA_Settings.h"
#include "vehicle/effects/VOKA_Audio.h"

#include <array>
#include <mutex>

using namespace vehicle_sounds;

namespace {

struct Recipe {
    const char* name;
    Samples (*make)();
};

// Level in hundredths
template<const EngineMake& make, int rpm, bool underLoad, int level> Samples Engine()
{
    return EngineLoop({make, rpm, underLoad, level / 100.f});
}

constexpr Recipe recipes[] = {
    // The speeds are those that the engine's layers expect.
    {"Sounds/Engine_Idle_On", Engine<EngineMake::Four, 1008, true, 20>},
    {"Sounds/Engine_Idle_Off", Engine<EngineMake::Four, 1008, false, 14>},
    {"Sounds/Engine_Low_On", Engine<EngineMake::Four, 2000, true, 28>},
    {"Sounds/Engine_Low_Off", Engine<EngineMake::Four, 2000, false, 16>},
    {"Sounds/Engine_Medium_On", Engine<EngineMake::Four, 4000, true, 33>},
    {"Sounds/Engine_Medium_Off", Engine<EngineMake::Four, 4000, false, 17>},
    {"Sounds/Engine_High_On", Engine<EngineMake::Four, 8731, true, 37>},
    {"Sounds/Engine_High_Off", Engine<EngineMake::Four, 8002, false, 17>},
    {"Sounds/Engine_Six_Idle_On", Engine<EngineMake::Six, 1008, true, 20>},
    {"Sounds/Engine_Six_Idle_Off", Engine<EngineMake::Six, 1008, false, 14>},
    {"Sounds/Engine_Six_Low_On", Engine<EngineMake::Six, 2000, true, 28>},
    {"Sounds/Engine_Six_Low_Off", Engine<EngineMake::Six, 2000, false, 16>},
    {"Sounds/Engine_Six_Medium_On", Engine<EngineMake::Six, 4000, true, 33>},
    {"Sounds/Engine_Six_Medium_Off", Engine<EngineMake::Six, 4000, false, 17>},
    {"Sounds/Engine_Six_High_On", Engine<EngineMake::Six, 8731, true, 37>},
    {"Sounds/Engine_Six_High_Off", Engine<EngineMake::Six, 8002, false, 17>},
    {"Sounds/Engine_Eight_Idle_On", Engine<EngineMake::Eight, 1008, true, 20>},
    {"Sounds/Engine_Eight_Idle_Off", Engine<EngineMake::Eight, 1008, false, 14>},
    {"Sounds/Engine_Eight_Low_On", Engine<EngineMake::Eight, 2000, true, 28>},
    {"Sounds/Engine_Eight_Low_Off", Engine<EngineMake::Eight, 2000, false, 16>},
    {"Sounds/Engine_Eight_Medium_On", Engine<EngineMake::Eight, 4000, true, 33>},
    {"Sounds/Engine_Eight_Medium_Off", Engine<EngineMake::Eight, 4000, false, 17>},
    {"Sounds/Engine_Eight_High_On", Engine<EngineMake::Eight, 8731, true, 37>},
    {"Sounds/Engine_Eight_High_Off", Engine<EngineMake::Eight, 8002, false, 17>},
    {"Sounds/Engine_Start", Starter},
    {"Sounds/Limiter_1", [] { return Limiter(0); }},
    {"Sounds/Limiter_2", [] { return Limiter(1); }},
    {"Sounds/Limiter_3", [] { return Limiter(2); }},
    {"Sounds/Turbo", Turbo},
    {"Sounds/BlowOff_1", [] { return BlowOff(0); }},
    {"Sounds/BlowOff_2", [] { return BlowOff(1); }},
    {"Sounds/Nitrous", Nitrous},
    {"Sounds/ExhaustBang_1", [] { return ExhaustBang(0); }},
    {"Sounds/ExhaustBang_2", [] { return ExhaustBang(1); }},
    {"Sounds/ExhaustBang_3", [] { return ExhaustBang(2); }},
    {"Sounds/Gear_1", [] { return GearShift(0); }},
    {"Sounds/Gear_2", [] { return GearShift(1); }},
    {"Sounds/Gear_3", [] { return GearShift(2); }},
    {"Sounds/ReverseGear", ReverseGear},
    {"Sounds/Brakes", Brakes},
    {"Sounds/Wind", Wind},
    {"Sounds/Bump", Bump},
    {"Sounds/Crash_1", [] { return Crash(0); }},
    {"Sounds/Crash_2", [] { return Crash(1); }},
    {"Sounds/Crash_3", [] { return Crash(2); }},
    {"Sounds/Crash_4", [] { return Crash(3); }},
    {"Sounds/Crash_5", [] { return Crash(4); }},
    {"Sounds/TyreBurst", TyreBurst},
    {"Sounds/TyreInflation", TyreInflation},
    {"Sounds/FlatTyre", FlatTyre},
    {"Sounds/Skid_Asphalt", AsphaltSkid},
    {"Sounds/Skid_Grass", GrassSkid},
    {"Sounds/Skid_Dirt", DirtSkid},
    {"Sounds/Indicator", Indicator},
    {"Sounds/Horn_1", [] { return Horn(405, 505); }},
    {"Sounds/Horn_2", [] { return Horn(345, 435); }},
    {"Sounds/Siren", Siren},
    {"Sounds/Checkpoint", Chime},
    {"Sounds/Click", Click},
    {"Sounds/Music_Garage_1", [] { return music::Garage(0); }},
    {"Sounds/Music_Garage_2", [] { return music::Garage(1); }},
    {"Sounds/Music_Casual_1", [] { return music::Casual(0); }},
    {"Sounds/Music_Casual_2", [] { return music::Casual(1); }},
    {"Sounds/Music_Pursuit_1", [] { return music::Pursuit(0); }},
    {"Sounds/Music_Pursuit_2", [] { return music::Pursuit(1); }},
};
constexpr size_t count = std::size(recipes);

// Workers make all of them from the first one that is loaded on, while the game goes on starting.
struct Prepared {
    std::once_flag made;
    Samples samples; // until its clip takes them
};
std::array<Prepared, count>& prepared = *new std::array<Prepared, count>; // workers may outlive everything else

void Prepare(size_t index)
{
    std::call_once(prepared[index].made, [index] { prepared[index].samples = recipes[index].make(); });
}

Samples Take(size_t index)
{
    Prepare(index); // or wait for the worker that does
    Samples samples = std::exchange(prepared[index].samples, {});
    return samples.empty() ? recipes[index].make() : samples;
}

template<size_t index> void Fill(Clip& clip)
{
    [[maybe_unused]] static const bool started = [] {
        for (size_t i = 0; i < count; i++) RunInBackground([i] { Prepare(i); });
        return true;
    }();
    clip.SetSamplesLater([] { return Take(index); });
}

template<size_t... index> void OfferClips(std::index_sequence<index...>)
{
    (OfferAsset<Clip>(recipes[index].name, Fill<index>), ...);
}

} // namespace

void OfferSounds()
{
    OfferClips(std::make_index_sequence<count>());
    OfferAsset<Mixer>("VOKA_Mixer", [](Mixer& mixer) {
        mixer.Expose("VOKA_Pitch", MixerParameter::Effect::Pitch, 1);
        mixer.Expose("volume", MixerParameter::Effect::Volume, 0);
    });
    OfferAsset<MixerGroup>("VOKA_MixerGroup", [](MixerGroup& group) { group.mixer = LoadAsset<Mixer>("VOKA_Mixer"); });
}

Ref<Clip> SoundNamed(std::string_view name) { return LoadAsset<Clip>("Sounds/" + std::string(name)); }

std::vector<Ref<Clip>> SoundVariants(std::string name)
{
    std::vector<Ref<Clip>> clips;
    while (const Ref<Clip> clip = SoundNamed(name + "_" + std::to_string(clips.size() + 1))) clips.push_back(clip);
    return clips;
}

void SetSounds(VOKA_Settings& s)
{
    s.audioMixer = LoadAsset<MixerGroup>("VOKA_MixerGroup");
    s.engineIdleClipOn = SoundNamed("Engine_Idle_On");
    s.engineIdleClipOff = SoundNamed("Engine_Idle_Off");
    s.engineLowClipOn = SoundNamed("Engine_Low_On");
    s.engineLowClipOff = SoundNamed("Engine_Low_Off");
    s.engineMedClipOn = SoundNamed("Engine_Medium_On");
    s.engineMedClipOff = SoundNamed("Engine_Medium_Off");
    s.engineHighClipOn = SoundNamed("Engine_High_On");
    s.engineHighClipOff = SoundNamed("Engine_High_Off");
    s.engineStartClip = SoundNamed("Engine_Start");
    s.reversingClip = SoundNamed("ReverseGear");
    s.windClip = SoundNamed("Wind");
    s.brakeClip = SoundNamed("Brakes");
    s.wheelDeflateClip = SoundNamed("TyreBurst");
    s.wheelInflateClip = SoundNamed("TyreInflation");
    s.wheelFlatClip = SoundNamed("FlatTyre");
    s.indicatorClip = SoundNamed("Indicator");
    s.bumpClip = SoundNamed("Bump");
    s.NOSClip = SoundNamed("Nitrous");
    s.turboClip = SoundNamed("Turbo");
    s.gearClips = SoundVariants("Gear");
    s.crashClips = SoundVariants("Crash");
    s.blowoutClip = SoundVariants("BlowOff");
    s.exhaustFlameClips = SoundVariants("ExhaustBang");
}

void SetVehicleSounds(VOKA_Audio& audio, const std::string& engine)
{
    audio.limiterSound.audioClips = SoundVariants("Limiter");
    audio.engineLoadSource = VOKA_Audio::EngineLoadSource::TorqueRatio; // so cuts of the fuel are heard
    audio.windSound.maxVolume = 0.45f; // at 200 km/h as loud as a coasting engine
    if (engine.empty()) return;
    const std::string layers[] = {"Low", "Medium", "High", "Idle"};
    for (size_t i = 0; i < std::size(layers) && i < audio.engineSounds.size(); i++) {
        audio.engineSounds[i]->audioClipOn = SoundNamed("Engine_" + engine + "_" + layers[i] + "_On");
        audio.engineSounds[i]->audioClipOff = SoundNamed("Engine_" + engine + "_" + layers[i] + "_Off");
    }
}
