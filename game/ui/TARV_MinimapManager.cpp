#include "game/ui/TARV_MinimapManager.h"
#include "game/ui/TARV_Minimap_Camera.h"

Ref<TARV_Minimap_Camera> TARV_MinimapManager::MinimapCamera()
{
    if (!minimapCamera) minimapCamera = Any<TARV_Minimap_Camera>();
    return minimapCamera;
}

std::vector<std::string> TARV_MinimapManager::CheckErrors()
{
    std::vector<std::string> found;
    if (height <= 0) found.push_back("Minimap camera height should be greater than 0!");
    if (initialPoolSize <= 0) found.push_back("Initial pool size should be greater than 0!");
    return found;
}
