#pragma once
#include "engine/core/Node.h"

// Records and plays the drives of all cars (F8; F5 to F7 work while it is closed).
void AddGameplayReplayPanel(Ref<Node> screen);
