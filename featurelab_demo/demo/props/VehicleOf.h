#pragma once
#include "engine/physics/Collider.h"
#include "vehicle/core/VOKA_CarController.h"

// The vehicle that a collider belongs to; may be none.
inline Ref<VOKA_CarController> VehicleOf(Ref<Collider> collider)
{
    return collider ? collider->node->InParents<VOKA_CarController>() : nullptr;
}
