#include "game/missions/MissionRoom.h"
#include "game/core/TARV.h"

Player* PlayerInRoom(int actorNumber)
{
    const Room* room = Net().CurrentRoom();
    return room ? room->Find(actorNumber) : nullptr;
}

std::string NicknameOf(int actorNumber, const char* unknown)
{
    const Player* player = PlayerInRoom(actorNumber);
    return player ? player->nickname : unknown;
}

void Publish(PropMap ownProperties)
{
    if (TARV::IsMultiplayer()) Net().SetPlayerProps(std::move(ownProperties));
}
