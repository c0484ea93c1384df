#pragma once
#include "engine/core/Node.h"
#include "engine/math/Numbers.h"
#include "traffic_ai/driver/DrivenWay.h"
#include "vehicle/core/VOKA_Component.h"
#include <vector>

class Collider;

// Beside an AI driver who follows waypoints: leads him past whatever stands or crawls in his lane, on the side where
// the road has room, and to a stop behind it where it has none. He then needs no other avoidance.
class PassingLine : public VOKA_Component {
public:
    static constexpr int executionOrder = -12; // before the driver

    LayerMask obstacleLayers = 0;

    Vec3 Beside(Vec3 aim) const;                    // the same place on the line that leads past
    float SpeedLimit() const { return speedLimit; } // m/s

    void Created() override;
    void Reload() override;
    void PhysicsStep() override;

    FIELDS(VOKA_Component, obstacleLayers)

private:
    struct Block { // what has to be passed at once: m along the way, and to its right
        float from = infinity, to = -infinity, left = infinity, right = -infinity;
        float rear = infinity; // m along the way, where its near end is now
        float pace = 0;        // m/s, at which it drives on
        bool Covers(float low, float high) const { return left < high && right > low; }
        bool Include(const Block& other); // false: it did already
    };

    void Look();
    void FindBlocks();
    bool Outline(const Collider& obstacle, Block& block) const;
    void MoveToMeeting(Block& block, Vec3 velocity, Vec3 right) const;
    bool FindInLane(Block& ahead) const;
    void ChooseSide(const Block& ahead);
    float RoomBeside(const Block& ahead, bool right) const; // where the car's middle passes; 0: nowhere
    bool IsFree(const Block& ahead, float middle) const;
    bool IsRoad(float first, float last, float middle, bool overtaking) const;
    float ChangeFor(float middle) const;                                   // m, to get so far aside at this speed
    static float Swerve(float along, float first, float last, float room); // 0 in its lane, 1 beside what it passes
    void LimitSpeed(const Block& ahead);

    DrivenWay way;
    std::vector<Ref<Collider>> seen;
    std::vector<Block> blocks;
    DrivenWay::Place own;
    float speed = 0;     // m/s
    float sinceLook = 0; // s

    // The line: it leaves the lane before `from` and comes back after `to`.
    bool leads = false;
    float from = 0, to = 0; // m along the way
    float aside = 0;        // m; 0: there is no room
    float change = 0;       // m, to get there, and to get back
    float shown = 0;        // m, how far aside the driver aims by now
    float speedLimit = infinity;
};
