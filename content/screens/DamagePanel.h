#pragma once
#include "engine/core/Object.h"

class Node;

// The car from above with its dents, tyres and heat. `root` is never hidden.
void AddDamagePanel(Ref<Node> root, Ref<Node> parent);
