#pragma once
#include "game/core/ATARV_Component.h"

class TARV_Player;

// A place that repairs the player's car when it drives in.
class TARV_RepairStation : public ATARV_Component {
public:
    Ref<Node> UI; // label that faces the camera

    void Frame() override;
    void TriggerEntered(Ref<Collider> other) override;
    void TriggerLeft(Ref<Collider> other) override;

    FIELDS(ATARV_Component, UI)

private:
    Ref<TARV_Player> LocalPlayer(Ref<Collider> other);
};
