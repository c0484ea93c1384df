#include "engine/physics/contacts/ContactSolver.h"

namespace {
inline void PushApart(const btSolverConstraint& row, btSolverBody& a, btSolverBody& b, btScalar impulse)
{
    a.internalGetDeltaLinearVelocity() += row.m_contactNormal1 * a.internalGetInvMass() * impulse;
    a.internalGetDeltaAngularVelocity() += row.m_angularComponentA * impulse;
    b.internalGetDeltaLinearVelocity() += row.m_contactNormal2 * b.internalGetInvMass() * impulse;
    b.internalGetDeltaAngularVelocity() += row.m_angularComponentB * impulse;
}
} // namespace

void ContactSolver::Begin(btSolverConstraint& row, btScalar impulse)
{
    row.m_appliedImpulse = impulse;
    PushApart(row, m_tmpSolverBodyPool[row.m_solverBodyIdA], m_tmpSolverBodyPool[row.m_solverBodyIdB], impulse);
}

btScalar ContactSolver::Solve(btSolverConstraint& row, btScalar least, btScalar most)
{
    btSolverBody &a = m_tmpSolverBodyPool[row.m_solverBodyIdA], &b = m_tmpSolverBodyPool[row.m_solverBodyIdB];
    const btScalar speed = row.m_contactNormal1.dot(a.internalGetDeltaLinearVelocity()) +
                           row.m_relpos1CrossNormal.dot(a.internalGetDeltaAngularVelocity()) +
                           row.m_contactNormal2.dot(b.internalGetDeltaLinearVelocity()) +
                           row.m_relpos2CrossNormal.dot(b.internalGetDeltaAngularVelocity());
    const btScalar before = row.m_appliedImpulse;
    const btScalar after = btClamped(before + row.m_rhs - before * row.m_cfm - speed * row.m_jacDiagABInv, least, most);
    if (after == before) return 0; // nothing pushes here
    row.m_appliedImpulse = after;
    PushApart(row, a, b, after - before);
    return after - before;
}

// In Bullet itself only the push along the normal goes on from its last value. Here friction does too, but only from
// most of it: with all of it, high columns would go on swaying.
void ContactSolver::convertContacts(btPersistentManifold** manifolds, int count, const btContactSolverInfo& info)
{
    constexpr btScalar kept = 0.8;
    btSequentialImpulseConstraintSolver::convertContacts(manifolds, count, info);
    grip.resizeNoInitialize(m_tmpSolverContactConstraintPool.size());
    for (int i = 0; i < m_tmpSolverContactConstraintPool.size(); ++i) {
        const btSolverConstraint& contact = m_tmpSolverContactConstraintPool[i];
        const auto& point = *static_cast<const btManifoldPoint*>(contact.m_originalContactPoint);
        btSolverConstraint* friction = &m_tmpSolverContactFrictionConstraintPool[contact.m_frictionIndex];
        const btScalar along = kept * point.m_appliedImpulseLateral1, across = kept * point.m_appliedImpulseLateral2;
        Begin(friction[0], along);
        Begin(friction[1], across);
        const btScalar stops = btFabs(friction[0].m_rhs) + btFabs(friction[1].m_rhs); // all sliding at this point
        grip[i] = btMax(2 * contact.m_appliedImpulse, stops / btMax(contact.m_friction, btScalar(0.01)));
    }
}

btScalar ContactSolver::solveSingleIteration(int iteration, btCollisionObject**, int, btPersistentManifold**, int,
                                             btTypedConstraint**, int, const btContactSolverInfo& info, btIDebugDraw*)
{
    btScalar most = 0;
    const auto note = [&most](btScalar change) { most = btMax(most, change * change); };
    const int joints = m_tmpSolverNonContactConstraintPool.size(), contacts = m_tmpSolverContactConstraintPool.size();
    const bool reversed = iteration & 1;
    for (int i = 0; i < joints; ++i) {
        btSolverConstraint& row = m_tmpSolverNonContactConstraintPool[reversed ? joints - 1 - i : i];
        if (iteration < row.m_overrideNumSolverIterations) note(Solve(row, row.m_lowerLimit, row.m_upperLimit));
    }
    if (iteration >= info.m_numIterations) return most;
    for (int i = 0; i < contacts; ++i) {
        const int place = reversed ? contacts - 1 - i : i;
        btSolverConstraint& contact = m_tmpSolverContactConstraintPool[place];
        note(Solve(contact, 0, contact.m_upperLimit));
        // A light thing wedged under a car: more push gives more friction, which gives more push. So friction counts on
        // no more than the first pass found, or twice the push of the last step, or what stops the sliding.
        if (iteration == 0) grip[place] = btMax(grip[place], contact.m_appliedImpulse);
    }
    for (int i = 0; i < contacts; ++i) {
        const int place = reversed ? contacts - 1 - i : i;
        const btSolverConstraint& contact = m_tmpSolverContactConstraintPool[place];
        btSolverConstraint* friction = &m_tmpSolverContactFrictionConstraintPool[contact.m_frictionIndex];
        const btScalar holds = friction->m_friction * btMin(contact.m_appliedImpulse, grip[place]);
        note(Solve(friction[0], -holds, holds));
        note(Solve(friction[1], -holds, holds));
    }
    for (int i = 0; i < m_tmpSolverContactRollingFrictionConstraintPool.size(); ++i) { // balls come to rest
        btSolverConstraint& rolling = m_tmpSolverContactRollingFrictionConstraintPool[i];
        const int contact = rolling.m_frictionIndex;
        const btScalar holds =
            rolling.m_friction * btMin(m_tmpSolverContactConstraintPool[contact].m_appliedImpulse, grip[contact]);
        note(Solve(rolling, -holds, holds));
    }
    return most;
}
