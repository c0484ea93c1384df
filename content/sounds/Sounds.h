#pragma once
#include "engine/core/Object.h"

#include <string>
#include <string_view>
#include <vector>

class Clip;
class VOKA_Audio;
class VOKA_Settings;

// All sounds are worked out by code, on workers from the first one that is asked for on: 1.3 s of one processor's time.
void OfferSounds(); // clips "Sounds/...", and "VOKA_Mixer" with its group "VOKA_MixerGroup"

Ref<Clip> SoundNamed(std::string_view name);            // without "Sounds/"
std::vector<Ref<Clip>> SoundVariants(std::string name); // name_1, name_2, ...

void SetSounds(VOKA_Settings& settings); // the vehicles' clips and mixer
// What a car has beyond the settings. Engine: "Six", "Eight"; none: four cylinders.
void SetVehicleSounds(VOKA_Audio& audio, const std::string& engine);
