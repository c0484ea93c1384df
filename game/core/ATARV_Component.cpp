#include "game/core/ATARV_Component.h"
#include "game/core/TARV_SceneManager.h"

Ref<TARV_SceneManager> ATARV_Component::SceneManager()
{
    if (!sceneManager) sceneManager = TARV_SceneManager::Instance();
    return sceneManager;
}
