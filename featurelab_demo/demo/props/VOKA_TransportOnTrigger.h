#pragma once
#include "vehicle/core/VOKA_GenericComponent.h"

// Moves every vehicle that drives in to another place; it may keep its speed and its heading.
class VOKA_TransportOnTrigger : public VOKA_GenericComponent {
public:
    Ref<Node> transportToHere;
    bool resetVelocity = true, resetRotation = true;

    void TriggerEntered(Ref<Collider> other) override;

    FIELDS(VOKA_GenericComponent, transportToHere, resetVelocity, resetRotation)
};
