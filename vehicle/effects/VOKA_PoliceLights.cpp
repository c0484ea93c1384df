#include "vehicle/effects/VOKA_PoliceLights.h"
#include "engine/core/Clock.h"
#include "engine/math/Numbers.h"
#include "engine/render/Light.h"

static void Fade(const std::vector<Ref<Light>>& lights, float target)
{
    for (const Ref<Light>& light : lights)
        if (light) light->intensity += (target - light->intensity) * Clamp01(Clock::deltaTime * 50);
}

void VOKA_PoliceLights::Frame()
{
    if (sirenMode == SirenMode::Off) {
        Fade(redLights, 0);
        Fade(blueLights, 0);
        return;
    }
    const auto second = static_cast<int64_t>(Clock::time), slot = static_cast<int64_t>(Clock::time * 20);
    const bool flash = slot % 3 == 0;
    if (second % 2 == 0 && flash) return Fade(redLights, 1);
    Fade(redLights, 0);
    Fade(blueLights, flash ? 1 : 0);
}
