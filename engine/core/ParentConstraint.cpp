#include "engine/core/ParentConstraint.h"
#include "engine/core/Frame.h"
#include "engine/core/Node.h"

static std::vector<ParentConstraint*> constraints; // created and not yet destroyed

void ParentConstraint::Created()
{
    AtPhase(Phase::Constraints, PoseAll); // once only
    constraints.push_back(this);
}

void ParentConstraint::Destroyed() { std::erase(constraints, this); }

void ParentConstraint::PoseAll()
{
    for (ParentConstraint* constraint : constraints)
        if (constraint->active && constraint->source && constraint->IsActiveAndEnabled()) constraint->Pose();
}

void ParentConstraint::Pose()
{
    node->SetPose(source->PointToWorld(offset), turns ? source->Rotation() : node->Rotation());
}
