#pragma once
#include "engine/core/Node.h"
#include "game/core/ATARV_Component.h"

// Where a mission puts the cars; children that carry it too are the places of several players.
class TARV_MissionObjectivePosition : public ATARV_Component {
public:
    float gridSpacing = 5; // m, from the middle to each place along both axes

    // Authoring
    void CreateChildPositions(); // four places in a square
    void ClearChildPositions();
    void MigrateFromArrayToChildren(const std::vector<Ref<TARV_MissionObjectivePosition>>& oldArray);

    void SetDefaults() override;

    FIELDS(ATARV_Component, gridSpacing)

private:
    bool IsChildPosition() const;
    Ref<Node> AddChildPosition(int number); // from 1
};
