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
    if (room)
        Write(words, Format("<b>{0}</b>   {1} {2}", Literal(OneLine(room->name, longestName)), room->Count(),
                            room->Count() == 1 ? "player" : "players"));
}
