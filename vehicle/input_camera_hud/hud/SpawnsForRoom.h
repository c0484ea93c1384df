#pragma once

// A component that also derives from this spawns vehicles for all players of a room. Where there is one, the dashboard
// shows its panels for that.
struct SpawnsForRoom {
    virtual ~SpawnsForRoom() = default;
};
