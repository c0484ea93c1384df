#pragma once
#include "engine/core/Object.h"

#include <string>
#include <string_view>
#include <vector>

class Clip;
class VOKA_Audio;
class VOKA_Settings;

// All sounds are worked out by code when the game is built (bake/main.cpp), and read when they are first played.
void OfferSounds(); // clips "Sounds/...", and "VOKA_Mixer" with its group "VOKA_MixerGroup"

Ref<Clip> SoundNamed(std::string_view name);            // without "Sounds/"
std::vector<Ref<Clip>> SoundVariants(std::string name); // name_1, name_2, ...

void SetSounds(VOKA_Settings& settings); // the vehicles' clips and mixer
// What a car has beyond the settings. Engine: "Six", "Eight"; none: four cylinders.
void SetVehicleSounds(VOKA_Audio& audio, const std::string& engine);
