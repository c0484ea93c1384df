#pragma once
#include "content/sounds/Synthesis.h"
#include <span>

// How one of the game's sounds is made.
struct SoundRecipe {
    const char* name; // of its clip
    synthesis::Samples (*make)();
};
std::span<const SoundRecipe> SoundRecipes();
