#include "content/sounds/Sounds.h"

#include "content/sounds/EngineLoop.h"
#include "content/sounds/VehicleSounds.h"
#include "engine/audio/Clip.h"
#include "engine/audio/Mixer.h"
#include "engine/core/Assets.h"
#include "engine/core/Jobs.h"
#include "vehicle/core/VOKA_Settings.h"

#include <array>

using namespace vehicle_sounds;

namespace {

struct Recipe {
    const char* name;
    Samples (*make)();
};

constexpr Recipe recipes[] = {
    // The speeds are those that the engine's layers expect.
    {"Sounds/Engine_Idle_On",
     [] {
         return EngineLoop({1008, true, 0.15f});
     }},
    {"Sounds/Engine_Idle_Off",
     [] {
         return EngineLoop({1008, false, 0.13f});
     }},
    {"Sounds/Engine_Low_On",
     [] {
         return EngineLoop({2000, true, 0.19f});
     }},
    {"Sounds/Engine_Low_Off",
     [] {
         return EngineLoop({2000, false, 0.14f});
     }},
    {"Sounds/Engine_Medium_On",
     [] {
         return EngineLoop({4000, true, 0.2f});
     }},
    {"Sounds/Engine_Medium_Off",
     [] {
         return EngineLoop({4000, false, 0.14f});
     }},
    {"Sounds/Engine_High_On",
     [] {
         return EngineLoop({8731, true, 0.2f});
     }},
    {"Sounds/Engine_High_Off",
     [] {
         return EngineLoop({8002, false, 0.14f});
     }},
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
};
constexpr size_t count = std::size(recipes);

std::array<Samples, count> prepared; // until their clips take them

Samples Take(size_t index)
{
    [[maybe_unused]] static const bool once = [] {
        auto make = [](int i) { prepared[size_t(i)] = recipes[i].make(); };
        Wait(StartParallelJob(make, int(count), 1));
        return true;
    }();
    Samples samples = std::exchange(prepared[index], {});
    return samples.empty() ? recipes[index].make() : samples;
}

template<size_t index> void Fill(Clip& clip) { clip.SetSamples(Take(index)); }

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
