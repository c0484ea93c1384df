// Impacts shake the pivot below the rig: a damped spring, a decaying rumble and a kick of the field of view.
#include "engine/core/Clock.h"
#include "engine/math/Noise.h"
#include "engine/math/Random.h"
#include "engine/math/Rotation.h"
#include "engine/physics/Contact.h"
#include "vehicle/core/VOKA_CarController.h"
#include "vehicle/input_camera_hud/camera/VOKA_Camera.h"

namespace {
struct ModeWeights {
    float damping, stiffness, rotation, translation;
};
ModeWeights WeightsOf(VOKA_Camera::CameraMode mode)
{
    using Mode = VOKA_Camera::CameraMode;
    switch (mode) {
    case Mode::FPS: return {1.2f, 1.4f, 1.8f, 0.15f};
    case Mode::WHEEL: return {1.5f, 2.5f, 0.4f, 0.05f};
    case Mode::FIXED:
    case Mode::CINEMATIC:
    case Mode::TOP: return {1, 1, 0.2f, 0.1f};
    case Mode::REPLAY: return {1, 1, 0, 0};
    default: return {1, 1, 1, 1};
    }
}
constexpr Vec3 kickDirection{0, 0.2f, -1};
constexpr float longestSpringStep = 0.0167f; // s; longer ones weaken the shake, and from 0.07 on it grows
float Wave(float x, float y) { return 2 * (Noise(x, y) - 0.5f); }
} // namespace

void VOKA_Camera::ClearImpact()
{
    collisionPos = collisionPosVelocity = collisionRotEuler = collisionRotVelocity = {};
    collisionRot = {};
    collisionRumbleDecay = collisionFOVKickDecay = collisionCooldown = 0;
}

void VOKA_Camera::OnVehicleCollision(Ref<VOKA_CarController> vehicle, const Contact& collision)
{
    if (!cameraTarget.playerVehicle || vehicle != cameraTarget.playerVehicle || !enableCollisionEffects) return;
    if (cameraMode == CameraMode::FIXED || cameraMode == CameraMode::CINEMATIC || collisionCooldown > 0) return;
    const float impulse = Length(collision.impulse); // N·s
    if (impulse < 500) return;

    collisionCooldown = 0.4f;
    const float strength = Clamp01(impulse / 20000);
    const Vec3 n = node->DirectionToLocal(collision.impulse / impulse);
    collisionPosVelocity += n * (strength * 20 * collisionTranslationMultiplier);
    collisionRotVelocity += Vec3{n.z * 200, n.x * 96, n.x * -240} * (strength * collisionRotationMultiplier);
    collisionRumbleDecay = Clamp01(collisionRumbleDecay + 1.5f * strength);
}

void VOKA_Camera::TriggerCollisionShake(float intensity)
{
    if (enableCollisionEffects) {
        collisionPosVelocity += kickDirection * (intensity * 1.5f);
        collisionRotVelocity += Vec3{15 * intensity, Random::Range(-8 * intensity, 8 * intensity), 0};
        collisionRumbleDecay = Clamp01(collisionRumbleDecay + 0.2f * intensity);
        collisionFOVKickDecay = Clamp01(collisionFOVKickDecay + 0.15f * intensity);
    } else {
        collisionPos = kickDirection * (intensity * 0.5f);
        collisionRot = Euler(5 * intensity, Random::Range(-2 * intensity, 2 * intensity), 0);
    }
}

void VOKA_Camera::ApplyCollisionOffset(float recoveryRate)
{
    if (!pivot) return;
    const float dt = Clock::deltaTime;
    if (enableCollisionEffects) {
        if (dt <= 0) return;
        StepImpactSpring(std::min(dt, 0.1f));
        PlacePivot();
        return;
    }
    if (dt > 0) {
        collisionPos = Lerp(collisionPos, Vec3{}, dt * recoveryRate);
        collisionRot = Nlerp(collisionRot, Quat{}, dt * recoveryRate);
    }
    pivot->SetLocalPose(Lerp(pivot->LocalPosition(), pivotBaseLocalPosition + collisionPos, dt * 10),
                        Nlerp(pivot->LocalRotation(), collisionRot, dt * 10));
}

void VOKA_Camera::StepImpactSpring(float dt)
{
    const ModeWeights weights = WeightsOf(cameraMode);
    const float k = collisionSpringStiffness * weights.stiffness, c = collisionSpringDamping * weights.damping;
    const int steps = dt > longestSpringStep ? CeilToInt(dt / longestSpringStep) : 1;
    const float step = dt / float(steps);
    for (int i = 0; i < steps; ++i) {
        collisionPosVelocity += (collisionPos * -k - collisionPosVelocity * c) * step;
        collisionPos += collisionPosVelocity * step;
        collisionRotVelocity += (collisionRotEuler * -k - collisionRotVelocity * c) * step;
        collisionRotEuler += collisionRotVelocity * step;
    }
    collisionRumbleDecay = std::max(collisionRumbleDecay - 4 * dt, 0.f);
    collisionFOVKickDecay = std::max(collisionFOVKickDecay - 3.5f * dt, 0.f);
    collisionCooldown = std::max(collisionCooldown - dt, 0.f);
}

void VOKA_Camera::PlacePivot()
{
    const ModeWeights weights = WeightsOf(cameraMode);
    Vec3 offset = collisionPos * (weights.translation * collisionTranslationMultiplier);
    Vec3 angles = collisionRotEuler * (weights.rotation * collisionRotationMultiplier);
    if (collisionRumbleDecay > 0) {
        const float f = NoisePlace(Clock::sceneTime * 35), g = NoisePlace(Clock::sceneTime * 15);
        const float level = collisionRumbleDecay * collisionRumbleIntensity;
        offset += Vec3{0.015f * Wave(f, 0) + 0.03f * Wave(g + 5, 0), 0.03f * Wave(0, g + 15) + 0.015f * Wave(0, f),
                       0.015f * Wave(f, f) + 0.03f * Wave(g + 25, g + 25)} *
                  (weights.translation * level);
        angles += Vec3{Wave(f + 50, 0), Wave(0, f + 60), Wave(f + 70, f + 80)} * (weights.rotation * 1.5f * level);
    }
    pivot->SetLocalPose(pivotBaseLocalPosition + offset, Euler(angles));
}
