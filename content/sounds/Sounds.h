#pragma once
#include "engine/core/Object.h"

#include <string>
#include <string_view>
#include <vector>

class Clip;
class VOKA_Settings;

// All sounds are worked out by code when the first one is asked for, which takes about 0.05 s on eight cores.
void OfferSounds(); // clips "Sounds/...", and "VOKA_Mixer" with its group "VOKA_MixerGroup"

Ref<Clip> SoundNamed(std::string_view name);            // without "Sounds/"
std::vector<Ref<Clip>> SoundVariants(std::string name); // name_1, name_2, ...

void SetSounds(VOKA_Settings& settings); // the vehicles' clips and mixer
