#pragma once
#include "content/sounds/Synthesis.h"
#include <span>

// How one of the game's sounds is made.
struct SoundRecipe {
    const char* name; // of its clip
    synthesis::Samples (*make)();
    int channels = 1; // with two, left and right take turns
};
std::span<const SoundRecipe> SoundRecipes();
