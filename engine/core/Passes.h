#pragma once
// The passes over all components that override a callback.
#include <cstdint>

class Component;

namespace model {
void JoinPasses(Component&);
void RunPass(uint32_t callback); // a CallbackBit
void RunStarted();
void ForgetFreed(); // dead components, before their memory goes
} // namespace model
