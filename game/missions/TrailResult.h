#pragma once
#include <vector>

// How a trail of obstacles ended in a room.
struct TrailResult {
    int winner = -1; // actor number; -1 a draw, or nobody hit anything
    int winningHits = 0, secondHits = 0;
    bool timedOut = false;

    // From the hits that these players have published. Who is alone can't win by waiting for the clock.
    static TrailResult Of(const std::vector<int>& actorNumbers, bool timedOut, bool alone);
    bool Tell() const; // to the local player; true: he has won
};
