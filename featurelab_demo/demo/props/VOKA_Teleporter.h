#pragma once
#include "vehicle/core/VOKA_GenericComponent.h"

// Moves every vehicle that enters it to another place, where it is at rest.
class VOKA_Teleporter : public VOKA_GenericComponent {
public:
    Ref<Node> spawnPoint;

    void TriggerEntered(Ref<Collider> other) override;

    FIELDS(VOKA_GenericComponent, spawnPoint)
};
