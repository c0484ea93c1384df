#pragma once
#include "engine/core/Object.h"

class Node;
class VOKA_UI_PhotoMode;

// What photo mode shows. `root` is never hidden.
Ref<VOKA_UI_PhotoMode> AddPhotoPanel(Ref<Node> root, Ref<Node> parent);
