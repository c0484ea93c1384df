#include "content/places/SteadyPicture.h"
#include "engine/core/Application.h"
#include "engine/core/Clock.h"
#include "engine/core/Log.h"
#include "engine/core/Node.h"
#include "engine/render/Camera.h"
#include "engine/render/PostEffects.h"
#include "engine/render/Render.h"

#include <string>

bool SteadyPicture::GiveUpNext()
{
    RenderSettings& settings = Render::settings;
    switch (given++) { // what is missed least comes first
    case 0:
        return settings.softShadows = false, true;
    case 1:
        return settings.ambientOcclusion = false, true;
    case 2:
        return settings.resolution = 0.8f, true;
    case 3:
        return settings.shadowDistance = std::min(settings.shadowDistance, 40.f), true;
    case 4:
        return settings.resolution = 0.65f, true;
    case 5:
        if (const Ref<PostEffects> effects = node->Get<PostEffects>()) effects->SetEnabled(false);
        return true;
    case 6:
        if (const Ref<Camera> camera = node->Get<Camera>()) camera->antiAliasing = AntiAliasing::None;
        return true;
    case 7:
        settings.shadows = false;
        settings.maxLights = std::min(settings.maxLights, 3);
        return true;
    default:
        return false;
    }
}

void SteadyPicture::Frame()
{
    if (!Application::focused || Application::paused) time = 0, frames = -20;
    if (++frames <= 0) return;
    time += Clock::unscaledDelta;
    if (time < period) return;
    const float rate = float(frames) / time;
    time = 0, frames = 0;
    if (rate >= leastFrames) return;
    if (!GiveUpNext()) return SetEnabled(false);
    frames = -10; // the driver first builds what the simpler picture needs
    if (given == 1) LogMessage("Only " + std::to_string(int(rate)) + " frames a second: the picture gets simpler.");
}
