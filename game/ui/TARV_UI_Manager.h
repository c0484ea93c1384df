#pragma once
#include "game/core/ATARV_Manager.h"

class TARV_Player;

// The screen of a gameplay scene.
class TARV_UI_Manager : public ATARV_Manager {
public:
    Ref<Node> bustedLabel, wreckedLabel;

    static Ref<TARV_UI_Manager> Instance() { return FoundInScene<TARV_UI_Manager>(); }

    void PlayerBusted(Ref<TARV_Player> player) { Show(bustedLabel, true); }
    void PlayerReleased(Ref<TARV_Player> player) { Show(bustedLabel, false); }
    void PlayerWrecked(Ref<TARV_Player> player) { Show(wreckedLabel, true); }

    FIELDS(ATARV_Manager, bustedLabel, wreckedLabel)

private:
    static void Show(Ref<Node> label, bool on)
    {
        if (label) label->SetActive(on);
    }
};
