#include "engine/audio/Listener.h"

#include "engine/core/Frame.h"
#include "engine/core/Node.h"

#include <vector>

namespace {
std::vector<Ref<Listener>> listeners; // in the order of switching on
AtStartFunction forgetListeners{[] { listeners.clear(); }};
} // namespace

Ref<Listener> Listener::Current() { return listeners.empty() ? Ref<Listener>() : listeners.back(); }

void Listener::Enabled() { listeners.push_back(this); }

void Listener::Disabled() { std::erase(listeners, Ref<Listener>(this)); }
