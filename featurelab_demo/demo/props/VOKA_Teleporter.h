#pragma once
#include "vehicle/core/VOKA_GenericComponent.h"

// Puts every vehicle that drives in at rest in another place.
class VOKA_Teleporter : public VOKA_GenericComponent {
public:
    Ref<Node> spawnPoint;

    void TriggerEntered(Ref<Collider> other) override;

    FIELDS(VOKA_GenericComponent, spawnPoint)
};
