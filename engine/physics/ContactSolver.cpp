#include "engine/physics/ContactSolver.h"

// The push along the normal starts from its last value in Bullet itself. With all of the friction high columns would
// sway on; with half of it they come to rest.
void ContactSolver::convertContacts(btPersistentManifold** manifolds, int count, const btContactSolverInfo& info)
{
    constexpr btScalar kept = 0.5;
    btSequentialImpulseConstraintSolver::convertContacts(manifolds, count, info);
    const auto push = [this](btSolverConstraint& row, btScalar impulse) {
        btSolverBody &a = m_tmpSolverBodyPool[row.m_solverBodyIdA], &b = m_tmpSolverBodyPool[row.m_solverBodyIdB];
        row.m_appliedImpulse = impulse;
        a.internalApplyImpulse(row.m_contactNormal1 * a.internalGetInvMass(), row.m_angularComponentA, impulse);
        b.internalApplyImpulse(row.m_contactNormal2 * b.internalGetInvMass(), row.m_angularComponentB, impulse);
    };
    for (int i = 0; i < m_tmpSolverContactConstraintPool.size(); ++i) {
        const btSolverConstraint& contact = m_tmpSolverContactConstraintPool[i];
        const auto& point = *static_cast<const btManifoldPoint*>(contact.m_originalContactPoint);
        btSolverConstraint* friction = &m_tmpSolverContactFrictionConstraintPool[contact.m_frictionIndex];
        push(friction[0], kept * point.m_appliedImpulseLateral1);
        push(friction[1], kept * point.m_appliedImpulseLateral2);
    }
}

btScalar ContactSolver::solveSingleIteration(int iteration, btCollisionObject** bodies, int bodyCount, btPersistentManifold** manifolds,
                                             int manifoldCount, btTypedConstraint** joints, int jointCount, const btContactSolverInfo& info,
                                             btIDebugDraw* draw)
{
    if (iteration > 0) {
        for (int first = 0, last = m_tmpSolverContactConstraintPool.size() - 1; first < last; ++first, --last) {
            m_orderTmpConstraintPool.swap(first, last);
            m_orderFrictionConstraintPool.swap(2 * first, 2 * last);
            m_orderFrictionConstraintPool.swap(2 * first + 1, 2 * last + 1);
        }
    }
    return btSequentialImpulseConstraintSolver::solveSingleIteration(iteration, bodies, bodyCount, manifolds, manifoldCount, joints,
                                                                     jointCount, info, draw);
}
