#pragma once
#include "engine/core/Object.h"
#include <string_view>

class Texture;

// Pictures of smoke, sparks and marks, worked out by code when first asked for: "Puff", "Flame", "Shard", "Clod",
// "Tyre mark", "Blurred wheel". None for another name.
Ref<Texture> EffectPicture(std::string_view name);
