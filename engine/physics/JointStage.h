#pragma once
// Keeps Bullet's constraints in step with the joints' fields, and parts that are locked to their car out of the solver.
#include <vector>

class Body;
class SixAxisJoint;
class btRigidBody;

struct JointStage {
    std::vector<SixAxisJoint*> all; // created and not yet destroyed

    void Run();                    // before damping, when all bodies have their poses
    void BodyLeaves(btRigidBody&); // before it is destroyed: no constraint may refer to it any more

    static void Release(SixAxisJoint&);

private:
    enum class Change { None, Limits, Rest };
    static void Sync(SixAxisJoint&);
    static Change AcceptSettings(SixAxisJoint&);
    static void TakeRest(SixAxisJoint&, const Body* connected);
};
