#include "game/ui/PictureOptions.h"
#include "engine/core/Log.h"
#include "engine/math/Numbers.h"
#include "engine/render/Camera.h"
#include "engine/render/PostEffects.h"
#include "engine/render/Render.h"
#include "vehicle/input_camera_hud/camera/VOKA_Camera.h"

#include <utility>

static bool CanApply(const char* setting)
{
    if (Render::Failed())
        LogError(std::string("The render pipeline's settings were not found: ") + setting + " can't be applied.");
    return !Render::Failed();
}

namespace pictureOptions {
void ApplyShadows(bool on)
{
    Render::settings.shadows = on;
    for (const Ref<Camera>& camera : All<Camera>(Which::All)) camera->drawShadows = on;
}

void ApplyImageEffects(bool on)
{
    static bool told = false;
    const bool refused = on && !Render::AmbientOcclusion();
    if (refused && !std::exchange(told, true))
        LogWarning("Ambient occlusion is unavailable: the graphics driver refuses what it needs. It stays off.");
    Render::settings.ambientOcclusion = on && !refused;
    for (const Ref<Camera>& camera : All<Camera>(Which::All))
        if (const Ref<PostEffects> effects = camera->node->Get<PostEffects>()) effects->SetEnabled(on);
}

void ApplyShadowResolution(int level)
{
    if (!CanApply("the shadow resolution")) return;
    Render::settings.shadowMapSize = level >= 0 && level < 4 ? 256 << level : 1024;
}

void ApplyRealtimeLights(int count)
{
    if (CanApply("the real-time lights setting")) Render::settings.maxLights = Clamp(count, 0, 8);
}

void ApplyAntialiasing(int mode)
{
    for (const Ref<Camera>& camera : All<Camera>(Which::All))
        camera->antiAliasing = mode == 1 || mode == 2 ? AntiAliasing(mode) : AntiAliasing::None;
}

void ApplySoftShadows(bool on)
{
    if (CanApply("the soft shadows setting")) Render::settings.softShadows = on;
}

bool ApplyDrawDistance(float metres)
{
    const Ref<VOKA_Camera> rig = Any<VOKA_Camera>();
    const Ref<Camera> lens = rig ? rig->node->InTree<Camera>(Which::All) : nullptr;
    if (lens) lens->farPlane = metres;
    return bool(lens);
}
} // namespace pictureOptions
