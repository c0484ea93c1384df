#pragma once
#include "engine/core/ParentConstraint.h"
#include "vehicle/core/VOKA_GenericComponent.h"

// Holds a group of things that follows another node, until the group is dissolved.
class VOKA_ParentConst : public VOKA_GenericComponent {
public:
    Ref<::ParentConstraint> parentConstraint;

    Ref<::ParentConstraint> ParentConstraint(); // added when missing
    void Restore();                             // moves the children to its parent as they stand, and destroys its node

    FIELDS(VOKA_GenericComponent, parentConstraint)
};
