#pragma once
#include "engine/core/Node.h"

class TARV_DebugConsole;

void EnableDeveloperTools(); // in the game's settings, for the scenes that are loaded from now on

// Debug panel, log viewer and gameplay replay of a gameplay scene; after its missions. A player's game gets no screens
// and no keys, only the part that follows a mission which a developer starts for the room.
void AddDeveloperTools(int sceneViewId);

Ref<TARV_DebugConsole> AddLogViewer(Ref<Node> screen);
