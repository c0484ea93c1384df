#include "game/ui/TARV_LensFlare.h"
#include "engine/core/Node.h"
#include "engine/math/Rotation.h"
#include "engine/render/Camera.h"
#include "engine/render/Flare.h"
#include "engine/render/Light.h"

static constexpr float reach = 600; // m

void TARV_PipelineLensFlare::Frame()
{
    if (!lensFlare_RP) lensFlare_RP = node->Get<Flare>();
    if (!_lightSource) _lightSource = node->Get<Light>();
    const Ref<Camera> camera = Camera::Main();
    if (!lensFlare_RP || !_lightSource || !camera) return;
    const Vec3 toCamera = camera->node->Position() - node->Position();
    const float angle = Angle(node->Forward(), toCamera); // degrees
    const float brightness =
        angle < 1e-4f ? flareBrightness
                      : (300 - 3 * angle) / 300 * (1 - std::min(Length(toCamera) / reach, 1.f)) * flareBrightness / 3;
    finalFlareBrightness = Final(std::max(brightness, 0.f));
    lensFlare_RP->attenuateByShape = false;
    lensFlare_RP->intensity = finalFlareBrightness * _lightSource->intensity;
}
