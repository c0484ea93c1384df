#pragma once
#include "vehicle/core/VOKA_Component.h"

// Bends the body's meshes as soft bodies.
class VOKA_DeformationSolver : public VOKA_Component {
public:
    static constexpr int executionOrder = 10;

    bool instantRepair = false;
    float repairSettleTimeout = 6; // s

    bool OwnsMeshes() const { return false; }
    bool IslandsBuilt() const { return false; }
    bool HasLiveIslands() const { return false; }
    bool IsFullySettled() const { return true; }
    void InjectImpact(Vec3, Vec3, float) {}
    void BeginRepair() {}
    bool RestoreRepairSnapshot() { return false; }
    bool SnapToAuthored() { return false; }
    bool RebindToLoadedState() { return false; }
    void BakeAndSleepAll() {}

    FIELDS(VOKA_Component)
};
