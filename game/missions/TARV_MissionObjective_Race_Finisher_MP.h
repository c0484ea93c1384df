#pragma once
#include "game/core/ATARV_Component.h"

class TARV_MissionObjective_Race_MP;

// The finish line, below its race. Any crossing counts.
class TARV_MissionObjective_Race_Finisher_MP : public ATARV_Component {
public:
    Ref<TARV_MissionObjective_Race_MP> raceMission;

    void Created() override;
    void TriggerEntered(Ref<Collider> other) override;

    FIELDS(ATARV_Component, raceMission)
};
