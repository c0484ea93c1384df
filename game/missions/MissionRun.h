#pragma once
#include <limits>
#include <vector>

// What every machine of a room knows of a mission's latest run, also one that takes no part: any of them may be the
// master who has to decide it. It lasts from one start message to the next.
struct MissionRun {
    std::vector<int> participants;     // actor numbers, as the start message named them
    bool winnerDetermined = false;     // the result is out
    int missionWinnerActorNumber = -1; // -1: no player
    double earliestMissionFinishTime = std::numeric_limits<double>::max(); // s, the service's clock; on the master

    bool Has(int actorNumber) const;
    std::vector<int> Present() const;   // the participants who are still in the room
    bool AllTimedOut() const;           // of those; false without any
    void Decide(int winnerActorNumber); // the first result stands
};
