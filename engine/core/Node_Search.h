#pragma once
class Component;

namespace model {
void List(Component&); // in its class, where searches find it
void Unlist(Component&);
} // namespace model
