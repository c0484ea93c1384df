#include "engine/net/Room.h"

Player* Room::Find(int number) const
{
    for (Player* player : players)
        if (player->number == number) return player;
    return nullptr;
}

std::vector<Player*> Room::Others() const
{
    std::vector<Player*> others = players;
    std::erase_if(others, [](const Player* player) { return player->local; });
    return others;
}
