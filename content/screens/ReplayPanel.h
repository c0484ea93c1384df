#pragma once
#include "engine/core/Object.h"

class Node;
class VOKA_UI_ReplayPanel;

// The controls of a replay, for desktops and for phones. `root` is never hidden.
Ref<VOKA_UI_ReplayPanel> AddReplayPanel(Ref<Node> root, Ref<Node> parent);
