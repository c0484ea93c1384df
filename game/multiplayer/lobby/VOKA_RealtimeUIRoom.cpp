#include "game/multiplayer/lobby/VOKA_RealtimeUIRoom.h"
#include "engine/ui/Optional.h"
#include "game/multiplayer/lobby/VOKA_RealtimeManager.h"

void VOKA_RealtimeUIRoom::Check(const std::string& name, std::string_view players)
{
    roomNameString = name;
    if (roomName) roomName->SetMarkup(false); // another player chose it
    Write(roomName, name);
    Write(maxPlayers, players);
}

void VOKA_RealtimeUIRoom::JoinRoom() { VOKA_RealtimeManager::Instance->JoinSelectedRoom(this); }
