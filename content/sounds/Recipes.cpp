#include "content/sounds/Recipes.h"
#include "content/sounds/EngineLoop.h"
#include "content/sounds/Music.h"
#include "content/sounds/VehicleSounds.h"

using namespace vehicle_sounds;

namespace {
// Level in hundredths
template<const EngineMake& make, int rpm, bool underLoad, int level> Samples Engine()
{
    return EngineLoop({make, rpm, underLoad, level / 100.f});
}

constexpr SoundRecipe recipes[] = {
    // The speeds are those that the engine's layers expect.
    {"Sounds/Engine_Idle_On", Engine<EngineMake::Four, 1008, true, 11>},
    {"Sounds/Engine_Idle_Off", Engine<EngineMake::Four, 1008, false, 7>},
    {"Sounds/Engine_Low_On", Engine<EngineMake::Four, 2000, true, 15>},
    {"Sounds/Engine_Low_Off", Engine<EngineMake::Four, 2000, false, 9>},
    {"Sounds/Engine_Medium_On", Engine<EngineMake::Four, 4000, true, 20>},
    {"Sounds/Engine_Medium_Off", Engine<EngineMake::Four, 4000, false, 10>},
    {"Sounds/Engine_High_On", Engine<EngineMake::Four, 8731, true, 29>},
    {"Sounds/Engine_High_Off", Engine<EngineMake::Four, 8002, false, 12>},
    {"Sounds/Engine_Six_Idle_On", Engine<EngineMake::Six, 1008, true, 11>},
    {"Sounds/Engine_Six_Idle_Off", Engine<EngineMake::Six, 1008, false, 7>},
    {"Sounds/Engine_Six_Low_On", Engine<EngineMake::Six, 2000, true, 15>},
    {"Sounds/Engine_Six_Low_Off", Engine<EngineMake::Six, 2000, false, 9>},
    {"Sounds/Engine_Six_Medium_On", Engine<EngineMake::Six, 4000, true, 20>},
    {"Sounds/Engine_Six_Medium_Off", Engine<EngineMake::Six, 4000, false, 10>},
    {"Sounds/Engine_Six_High_On", Engine<EngineMake::Six, 8731, true, 29>},
    {"Sounds/Engine_Six_High_Off", Engine<EngineMake::Six, 8002, false, 12>},
    {"Sounds/Engine_Eight_Idle_On", Engine<EngineMake::Eight, 1008, true, 11>},
    {"Sounds/Engine_Eight_Idle_Off", Engine<EngineMake::Eight, 1008, false, 7>},
    {"Sounds/Engine_Eight_Low_On", Engine<EngineMake::Eight, 2000, true, 15>},
    {"Sounds/Engine_Eight_Low_Off", Engine<EngineMake::Eight, 2000, false, 9>},
    {"Sounds/Engine_Eight_Medium_On", Engine<EngineMake::Eight, 4000, true, 20>},
    {"Sounds/Engine_Eight_Medium_Off", Engine<EngineMake::Eight, 4000, false, 10>},
    {"Sounds/Engine_Eight_High_On", Engine<EngineMake::Eight, 8731, true, 29>},
    {"Sounds/Engine_Eight_High_Off", Engine<EngineMake::Eight, 8002, false, 12>},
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
    {"Sounds/Music_Garage_1", [] { return music::Garage(0); }, 2},
    {"Sounds/Music_Garage_2", [] { return music::Garage(1); }, 2},
    {"Sounds/Music_Casual_1", [] { return music::Casual(0); }, 2},
    {"Sounds/Music_Casual_2", [] { return music::Casual(1); }, 2},
    {"Sounds/Music_Pursuit_1", [] { return music::Pursuit(0); }, 2},
    {"Sounds/Music_Pursuit_2", [] { return music::Pursuit(1); }, 2},
};
} // namespace

std::span<const SoundRecipe> SoundRecipes() { return recipes; }
