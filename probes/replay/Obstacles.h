#pragma once
#include "probes/replay/ReplayGates.h"

// What the gates crash the car with: a wall to drive into and a heavy box from above.
class Obstacles : public ReplayGates {
public:
    using ReplayGates::ReplayGates;

    Ref<Node> probeWall, impactWall, dropBox; // they stay until their gate or RemoveAll takes them away

    // Of the last WallImpactDrive
    bool wallEventFound = false;    // a damaging impact was recorded
    bool wallSnapshotFound = false; // the damage before it was still held
    int64_t wallEventFrame = -1;
    int wallEventSnapshotId = -1;
    float wallSpeedAtImpact = 0, wallPeakSpeed = 0; // km/h

    // Takes control, drives at a new impactWall until such an impact is recorded from that frame on, and lets go.
    Routine WallImpactDrive(int64_t fromFrame, bool keepWall);
    Ref<Node> SpawnWall(std::string name, float distance, float height) const; // m ahead of the car; static
    Ref<Node> SpawnDropBox() const;                                            // it falls onto the bonnet
    Vec3 FlatForward() const;                                                  // of the car
    void RemoveAll();

private:
    void LookForImpact(int slot, int64_t fromFrame, float speed);
};
