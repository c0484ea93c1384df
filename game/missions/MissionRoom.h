#pragma once
// What missions ask of the room.
#include "engine/net/Client.h"

Player* PlayerInRoom(int actorNumber); // none outside a room, and for who has left
std::string NicknameOf(int actorNumber, const char* unknown = "another player");
void Publish(PropMap ownProperties); // nothing outside a room
