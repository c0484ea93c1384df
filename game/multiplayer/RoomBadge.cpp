#include "game/multiplayer/RoomBadge.h"
#include "engine/core/NumberText.h"
#include "engine/net/Client.h"
#include "engine/ui/Optional.h"
#include "game/multiplayer/PlayerWords.h"

void RoomBadge::Refresh()
{
    constexpr int longestName = 20;
    const Room* room = Net().CurrentRoom();
    Show(badge, room);
    if (!room) return;
    std::string name = OneLine(room->name, longestName);
    if (name.size() < room->name.size()) name = OneLine(name, longestName - 2) + "...";
    const char* unit = room->Count() == 1 ? "player" : "players";
    Write(words, Format("<b>{0}</b>   {1} {2}", Literal(name), room->Count(), unit));
}
