#include "featurelab_demo/demo/props/VOKA_ParentConst.h"
#include "engine/core/Node.h"

Ref<ParentConstraint> VOKA_ParentConst::ParentConstraint()
{
    if (!parentConstraint) parentConstraint = node->GetOrAdd<::ParentConstraint>();
    return parentConstraint;
}

void VOKA_ParentConst::Restore()
{
    while (node->ChildCount() > 0) node->Child(0)->SetParent(node->Parent());
    Destroy(node);
}
