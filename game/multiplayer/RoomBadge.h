#pragma once
#include "game/multiplayer/ATARV_NetComponent.h"

class TextGraphic;

// Says on the HUD that the player is in a room: in which one, and with how many.
class RoomBadge : public ATARV_NetComponent {
public:
    Ref<Node> badge; // shows in a room only
    Ref<TextGraphic> words;

    void Started() override { Refresh(); }
    void RoomJoined() override { Refresh(); }
    void RoomLeft() override { Refresh(); }
    void ServerDisconnected(Cause) override { Refresh(); }
    void PlayerEntered(Player&) override { Refresh(); }
    void PlayerLeft(Player&) override { Refresh(); }

    FIELDS(ATARV_NetComponent, badge, words)

private:
    void Refresh();
};
