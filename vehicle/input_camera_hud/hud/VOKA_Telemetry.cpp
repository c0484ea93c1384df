#include "vehicle/input_camera_hud/hud/VOKA_Telemetry.h"
#include "engine/core/Node.h"
#include "engine/physics/PhysicsWheel.h"
#include "engine/ui/Optional.h"
#include "engine/ui/TextGraphic.h"
#include "vehicle/core/VOKA_CarController.h"
#include "vehicle/core/VOKA_SceneManager.h"
#include "vehicle/core/VOKA_Stability.h"
#include "vehicle/core/VOKA_WheelCollider.h"
#include "vehicle/input_camera_hud/hud/ShortText.h"

namespace {
void Write(Ref<TextGraphic> text, std::string_view label, float number, int decimals = 0)
{
    if (text) text->SetText((ShortText() << label).Number(number, decimals));
}
} // namespace

void VOKA_Telemetry::Frame()
{
    const Ref<VOKA_SceneManager> manager = VOKASceneManager();
    carController = manager ? manager->activePlayerVehicle : nullptr;
    if (!carController) return;
    if (carController != cachedTelemetryController) {
        cachedTelemetryController = carController;
        cachedWheelNameText = cachedHitText = {};
        cachedHitColliders = {};
    }
    const std::vector<Ref<VOKA_WheelCollider>>& wheels = carController->AllWheelColliders();
    for (size_t i = 0; i < std::min({wheels.size(), wheelInfos.size(), size_t(4)}); i++)
        if (wheels[i] && wheels[i]->WheelCollider()) ShowWheel(i, *wheels[i]);
    ShowAids();
    ShowVehicle();
    ShowInputs();
}

void VOKA_Telemetry::ShowWheel(size_t i, VOKA_WheelCollider& wheel)
{
    const WheelInfo& row = wheelInfos[i];
    const PhysicsWheel& physics = *wheel.WheelCollider();
    if (cachedWheelNameText[i].empty()) cachedWheelNameText[i] = "Name: " + physics.node->name;
    Write(row.wheelName, cachedWheelNameText[i]);
    Write(row.RPM_Wheel, "RPM: ", physics.Rpm());
    Write(row.Torque_Wheel, "Torque: ", physics.motorTorque);
    Write(row.Brake_Wheel, "Brake: ", physics.brakeTorque);
    Write(row.Force_Wheel, "Force: ", wheel.bumpForce);
    Write(row.Angle_Wheel, "Angle: ", physics.steerAngle);
    Write(row.Sideways_Wheel, "Slip_Sd: ", wheel.SidewaysSlip(), 2);
    Write(row.Forward_Wheel, "Slip_Fwd: ", wheel.ForwardSlip(), 2);
    const Ref<Collider> ground = wheel.wheelHit.collider;
    if (!ground) return;
    if (ground != cachedHitColliders[i]) {
        cachedHitColliders[i] = ground;
        cachedHitText[i] = "Hit: " + ground->node->name;
    }
    Write(row.GroundHit_Wheel, physics.IsGrounded() ? std::string_view(cachedHitText[i]) : "Hit: ");
}

void VOKA_Telemetry::ShowAids()
{
    const Ref<VOKA_Stability> aids = carController->Stability();
    const auto show = [&](Ref<TextGraphic> text, std::string_view name, bool VOKA_Stability::*engaged) {
        const char* state = !aids ? "Not Equipped" : (*aids).*engaged ? "Engaged" : "Not Engaged";
        if (text) text->SetText(ShortText() << name << ": " << state);
    };
    show(ABS, "ABS", &VOKA_Stability::ABSEngaged);
    show(ESP, "ESP", &VOKA_Stability::ESPEngaged);
    show(TCS, "TCS", &VOKA_Stability::TCSEngaged);
}

void VOKA_Telemetry::ShowVehicle()
{
    VOKA_CarController& car = *carController;
    Write(wheelSpeed, "Wheel Speed Average: ", car.wheelRPM2Speed);
    Write(physicalSpeed, "Speed: ", car.speed);
    Write(engineRPM, "Engine RPM: ", car.engineRPM);
    Write(finalTorque, "Final Torque: ", car.producedDifferentialTorque);
    if (car.direction != 1) Write(gear, "Gear: R");
    else if (car.NGearNow) Write(gear, "Gear: N");
    else Write(gear, "Gear: ", float(car.currentGear + 1));
    Write(controllable, car.IsControllableByPlayer() ? "Controllable: True" : "Controllable: False");
}

void VOKA_Telemetry::ShowInputs()
{
    const VOKA_CarController& car = *carController;
    Write(throttle_P, "Player Throttle: ", car.throttleInput_P, 2);
    Write(steer_P, "Player Steer: ", car.steerInput_P, 2);
    Write(brake_P, "Player Brake: ", car.brakeInput_P, 2);
    Write(handbrake_P, "Player Handbrake: ", car.handbrakeInput_P, 2);
    Write(clutch_P, "Player Clutch: ", car.clutchInput_P, 2);
    Write(throttle_V, "Vehicle Throttle: ", car.throttleInput_V, 2);
    Write(steer_V, "Vehicle Steer: ", car.steerInput_V, 2);
    Write(brake_V, "Vehicle Brake: ", car.brakeInput_V, 2);
    Write(handbrake_V, "Vehicle Handbrake: ", car.handbrakeInput_V, 2);
    Write(clutch_V, "Vehicle Clutch: ", car.clutchInput_V, 2);
}
