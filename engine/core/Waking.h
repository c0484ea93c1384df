#pragma once
// Waking and switching off. Flags are written before the callbacks run.
#include <span>

class Component;
class Node;

namespace model {
void UpdateActiveFlags(Node&);
void Activate(Node&); // flags, then callbacks
void Deactivate(Node&);
void Wake(std::span<Node* const> roots);
void Wake(Component&);
void SwitchOff(std::span<Node* const> roots);
void SwitchOff(Component&);
void CallDestroyed(std::span<Node* const> roots);
void CallDestroyed(Component&);
} // namespace model
