#pragma once
#include "vehicle/core/VOKA_Component.h"

// One lamp. It may also stand outside a vehicle.
class VOKA_Light : public VOKA_Component {
public:
    FIELDS(VOKA_Component)
};
