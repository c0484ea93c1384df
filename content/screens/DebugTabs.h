#pragma once
#include "engine/core/Node.h"

// The four tabs of the debug panel: each a node below the panel's, with its page in the window.
void AddDebugTabs(Ref<Node> panel, Ref<Node> window);
