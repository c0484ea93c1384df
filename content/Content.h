#pragma once
#include <string>

// What the game ships. Called once, before the first scene: offers assets, templates and scenes by name.
void OfferContent();
std::string FirstScene(); // the one that a player sees first
