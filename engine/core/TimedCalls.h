#pragma once
// The calls of Component::After and Every.
class Component;

namespace model {
void RunTimedCalls();
void EndCalls(Component&);
} // namespace model
