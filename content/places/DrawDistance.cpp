#include "content/places/DrawDistance.h"
#include "engine/core/Node.h"
#include "engine/render/Camera.h"
#include "engine/render/Renderer.h"

void DrawDistance::Frame()
{
    const Ref<Camera> camera = Camera::Main();
    if (!camera || things.empty()) return;
    const Vec3 eye = camera->node->Position();
    for (size_t left = things.size() / 16 + 1; left > 0; --left, next = (next + 1) % things.size()) {
        if (next >= things.size()) next = 0;
        if (const Ref<Renderer> thing = things[next])
            thing->SetEnabled(LengthSquared(thing->node->Position() - eye) < distance * distance);
    }
}
