#pragma once
#include "engine/core/Object.h"
#include <string_view>

class Node;

// What stands on the screen while a scene is built: the town at dusk and the game's name. Covers its parent.
Ref<Node> NewLoadingPicture(Ref<Node> parent, std::string_view caption = "Loading...");
