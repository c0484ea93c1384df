#pragma once
// The end of objects: callbacks, then references, at the frame's end memory.
#include <span>

class Node;

namespace model {
void DestroyTrees(std::span<Node* const> roots); // as one: all Disabled, then all Destroyed
void WorkOffDestroyQueue();
void FreeMemory(); // of what was destroyed
} // namespace model
