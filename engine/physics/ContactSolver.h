#pragma once
// Bullet's solver with steadier stacks: friction goes on from the last step, and the order of the contacts changes with
// each pass, so that no corner is always served last. Internal to this folder.
#include <BulletDynamics/ConstraintSolver/btSequentialImpulseConstraintSolver.h>

class ContactSolver : public btSequentialImpulseConstraintSolver {
public:
    static constexpr int mode = SOLVER_USE_WARMSTARTING | SOLVER_SIMD | SOLVER_USE_2_FRICTION_DIRECTIONS |
                                SOLVER_ENABLE_FRICTION_DIRECTION_CACHING; // the last: directions come with the points

private:
    void convertContacts(btPersistentManifold** manifolds, int count, const btContactSolverInfo&) override;
    btScalar solveSingleIteration(int iteration, btCollisionObject** bodies, int bodyCount, btPersistentManifold** manifolds,
                                  int manifoldCount, btTypedConstraint** joints, int jointCount, const btContactSolverInfo&,
                                  btIDebugDraw*) override;
};
