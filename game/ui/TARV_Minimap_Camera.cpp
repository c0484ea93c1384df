#include "game/ui/TARV_Minimap_Camera.h"
#include "engine/render/Camera.h"

Ref<Camera> TARV_Minimap_Camera::Cam()
{
    if (!cam) cam = node->Get<Camera>();
    return cam;
}
