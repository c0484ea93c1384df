#pragma once
// A component that also derives from this hears what happens on the network while it is enabled and its node is active.
#include "engine/net/Session.h"

struct NetReceiver {
    virtual ~NetReceiver() = default;
    virtual void ServerConnected() {} // also after every room that was left
    virtual void ServerDisconnected(Cause) {}
    virtual void LobbyJoined() {}
    virtual void LobbyLeft() {}
    virtual void RoomListChanged(const std::vector<RoomInfo>&) {} // all rooms, and those gone since the last time
    virtual void RoomCreated() {}                                 // then RoomJoined
    virtual void RoomJoined() {}
    virtual void RoomLeft() {} // the room's objects still stand
    virtual void RoomCreateFailed(int code, std::string_view text) {}
    virtual void RoomJoinFailed(int code, std::string_view text) {}
    virtual void RandomJoinFailed(int code, std::string_view text) {}
    virtual void PlayerEntered(Player&) {}
    virtual void PlayerLeft(Player&) {}
    virtual void MasterSwitched(Player&) {}
    virtual void PlayerPropsChanged(Player&, const PropMap& changes) {} // the own ones too, once the service has them
    virtual void RoomPropsChanged(const PropMap& changes) {}
};
