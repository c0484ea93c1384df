#pragma once
#include "engine/core/Node.h"

class Model;
struct LampPlaces;

// The vehicle's lamp group below the root. The model has one part for each lamp that glows.
void AddLamps(Node& root, const LampPlaces& places, Ref<Model> glass);
