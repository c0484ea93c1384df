#include "game/multiplayer/TARV_NetworkAvailability.h"
#include "engine/net/Client.h"
#include "engine/net/NetSettings.h"

bool TARV_NetworkAvailability::IsConfigured() { return NetSettings::Configured(); }
bool TARV_NetworkAvailability::IsInRoom() { return Net().InRoom(); }
