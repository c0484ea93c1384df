// The arcade drift mode: forces that keep a slide going, and tyres that let the rear go first.
#include "engine/core/Node.h"
#include "vehicle/core/VOKA_AeroDynamics.h"
#include "vehicle/core/VOKA_Axles.h"
#include "vehicle/core/VOKA_CarController.h"
#include "vehicle/core/VOKA_StabilityMath.h"

using namespace stability;

void VOKA_Stability::StepDrift(VOKA_CarController& car, Body& body)
{
    if (groundedFactor < 0.1f) return;

    int wheels = 0;
    float forwardSlip = 0, sidewaysSlip = 0;
    ForWheels(rearAxle, [&](VOKA_WheelCollider& wheel) {
        if (Load(wheel) <= 10) return;
        wheels++;
        forwardSlip += wheel.ForwardSlip() / 2;
        sidewaysSlip += wheel.SidewaysSlip() / 2;
    });
    if (wheels == 0) {
        ResetDriftFriction();
        return;
    }

    const float slide = std::fabs(sidewaysSlip), spin = Clamp01(4 * std::fabs(forwardSlip));
    smoothedDriftIntensity = Approach(smoothedDriftIntensity, Clamp01(1.5f * std::sqrt(slide)), driftForceSmoothing);
    driftIntensity = smoothedDriftIntensity;

    const float throttle = std::fabs(car.throttleInput_P);
    const auto direction = static_cast<float>(car.direction);
    const float speedShare =
        Clamp01((car.absoluteSpeed() - driftMinSpeed) / std::max(driftFullForceSpeed - driftMinSpeed, 1.f));

    // Steering against the slide turns the car back faster and pushes it less to the side.
    const float steer = Clamp(car.steerInput_P, -1.f, 1.f), side = Sign(sidewaysSlip);
    const bool counterSteering = steer != 0 && Sign(steer) != side && slide > 0.1f;
    const float yaw = (counterSteering ? driftCounterSteerRecoveryBoost : 1) * steer * direction +
                      side * driftThrottleYawFactor * driftIntensity * throttle * direction;
    const Vec3 torque = Vec3::Up() * (yaw * driftYawTorqueMultiplier * speedShare * groundedFactor);
    smoothedDriftTorque = Approach(smoothedDriftTorque, torque, driftForceSmoothing);
    body.AddLocalTorque(smoothedDriftTorque, Push::Acceleration);

    const float ceiling = driftMaxAngularVelocity * degreesToRadians, rate = YawRate(body);
    if (ceiling > 0 && std::fabs(rate) > ceiling) SetYawRate(body, Approach(rate, ceiling * Sign(rate), 5));

    const Ref<VOKA_AeroDynamics> aero = car.AeroDynamics();
    const Vec3 point = aero ? aero->COM()->Position() : node->Position();
    const float common = speedShare * direction * groundedFactor * (wheels == 2 ? 1 : 0.5f);
    const float push =
        slide * driftForwardForceMultiplier * spin + driftMomentumMaintenanceForce * driftIntensity * throttle;
    smoothedDriftForwardForce =
        Approach(smoothedDriftForwardForce, node->Forward() * (push * common), driftForceSmoothing);
    body.AddForceAt(smoothedDriftForwardForce, point);

    const float outwards = driftSidewaysForceMultiplier * sidewaysSlip * spin * (counterSteering ? 0.4f : 1);
    smoothedDriftSidewaysForce =
        Approach(smoothedDriftSidewaysForce, node->Right() * (outwards * common), driftForceSmoothing);
    body.AddForceAt(smoothedDriftSidewaysForce, point);

    UpdateDriftFriction();
}

void VOKA_Stability::UpdateDriftFriction()
{
    if (!AxleManager) return;
    const float rate = driftIntensity > 0.1f ? driftFrictionResponseSpeed : driftFrictionRecoverySpeed;
    for (const Ref<VOKA_Axle>& axle : AxleManager->Axles()) {
        if (!axle) continue;
        const Ref<VOKA_WheelCollider>& first =
            axle->leftWheelCollider ? axle->leftWheelCollider : axle->rightWheelCollider;
        const bool rear = first && first->node->LocalPosition().z < 0;
        const float forward = rear ? Lerp(1, driftRearForwardStiffnessMin, driftIntensity) : 1;
        const float sideways = rear ? Lerp(1, driftRearSidewaysStiffnessMin, driftIntensity)
                                    : Lerp(1, driftFrontSidewaysStiffnessMin, driftIntensity / 2);
        ForWheels(axle, [&](VOKA_WheelCollider& wheel) {
            wheel.driftForwardStiffnessMultiplier = Approach(wheel.driftForwardStiffnessMultiplier, forward, rate);
            wheel.driftSidewaysStiffnessMultiplier = Approach(wheel.driftSidewaysStiffnessMultiplier, sideways, rate);
        });
    }
}

void VOKA_Stability::ResetDriftFriction()
{
    driftIntensity = smoothedDriftIntensity = 0;
    if (!AxleManager) return;
    for (const Ref<VOKA_Axle>& axle : AxleManager->Axles())
        ForWheels(axle, [](VOKA_WheelCollider& wheel) {
            wheel.driftForwardStiffnessMultiplier = wheel.driftSidewaysStiffnessMultiplier = 1;
        });
}
