#pragma once
#include "game/core/ATARV_Component.h"
#include <set>

class Clip;
class TARV_MissionObjective_Checkpoint_MP;

// A gate to drive through. Each player passes it once, in any order.
class TARV_MissionObjective_CheckpointItem_MP : public ATARV_Component {
public:
    Ref<Clip> passClip;
    std::set<int> playersPassed; // actor numbers; alone -1
    bool addSecondsOnPass = true;
    int addSeconds = 1;

    bool passed() const;            // by the local player
    void Passed(int actorNumber);   // the local player
    void SyncPass(int actorNumber); // another one
    void Restart() { playersPassed.clear(); }
    int GetCheckpointIndex() const; // in its mission; -1 none

    void Created() override;
    void Enabled() override { Restart(); }
    void TriggerEntered(Ref<Collider> other) override;

    FIELDS(ATARV_Component, passClip, addSecondsOnPass, addSeconds)

private:
    Ref<TARV_MissionObjective_Checkpoint_MP> Mission() const;
    void Record(int actorNumber);
};
