#pragma once
#include "vehicle/core/VOKA_Component.h"

// A door, bonnet or bumper that can loosen and break off.
class VOKA_DetachablePart : public VOKA_Component {
public:
    FIELDS(VOKA_Component)
};
