#pragma once
#include "engine/net/Messages.h"

// Rooms of the demos. Who came from a demo into a room of the game stood there unseen; as its host he left the others
// without traffic and police. So neither offers the other's rooms.
namespace demoRooms {
inline constexpr const char* mark = "demo";

inline PropMap Wanted() { return {{mark, true}}; }
inline RoomOptions Options() { return {.capacity = 4, .props = Wanted(), .listedKeys = {mark}}; }
inline bool IsOne(const RoomInfo& room) { return Prop(room.props, mark, false); }
} // namespace demoRooms
