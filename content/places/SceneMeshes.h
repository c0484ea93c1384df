#pragma once
#include "engine/core/Component.h"
#include "engine/core/Fields.h"

// Frees the meshes below its node when the scene closes. Assets live for ever otherwise.
class SceneMeshes : public Component {
public:
    void Destroyed() override;

    FIELDS(Component)
};
