#pragma once
#include "vehicle/core/VOKA_GenericComponent.h"

// A point of an AI path: the place of its object.
class VOKA_Waypoint : public VOKA_GenericComponent {
    FIELDS(VOKA_GenericComponent)
};
