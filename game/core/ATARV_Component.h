#pragma once
#include "engine/core/Component.h"

class TARV_SceneManager;

// Base of the game's scene components: knows the registry of the scene's managers.
class ATARV_Component : public Component {
public:
    Ref<TARV_SceneManager> SceneManager(); // created when the scene has none

    FIELDS(Component)

private:
    Ref<TARV_SceneManager> sceneManager;
};
