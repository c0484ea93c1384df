#include "game/missions/MissionRun.h"
#include "game/missions/MissionRoom.h"

bool MissionRun::Has(int actorNumber) const
{
    return std::ranges::find(participants, actorNumber) != participants.end();
}

std::vector<int> MissionRun::Present() const
{
    std::vector<int> present = participants;
    std::erase_if(present, [](int actor) { return !PlayerInRoom(actor); });
    return present;
}

bool MissionRun::AllTimedOut() const
{
    bool anybody = false;
    for (const int actor : participants) {
        const Player* player = PlayerInRoom(actor);
        if (player && !Prop(player->props, "timedOut", false)) return false;
        anybody |= player != nullptr;
    }
    return anybody;
}

void MissionRun::Decide(int winnerActorNumber)
{
    if (!winnerDetermined) missionWinnerActorNumber = winnerActorNumber;
    winnerDetermined = true;
}
