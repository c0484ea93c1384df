// The bench's keys, its list and its read-out.
#include "engine/core/NumberText.h"
#include "engine/input/Devices.h"
#include "engine/ui/Optional.h"
#include "engine/ui/OptionalControls.h"
#include "game/devtools/TARV_VehiclePrototypeManager.h"
#include "game/devtools/VehicleFacts.h"
#include "vehicle/core/VOKA_CarController.h"
#include "vehicle/core/VOKA_Gearbox.h"

using Bench = TARV_VehiclePrototypeManager;

namespace {
std::string GearLabel(VOKA_CarController& car)
{
    switch (car.Gearbox() ? car.Gearbox()->currentGearState.gearState : VOKA_Gearbox::GearState::InForwardGear) {
    case VOKA_Gearbox::GearState::Park: return "P";
    case VOKA_Gearbox::GearState::Neutral: return "N";
    case VOKA_Gearbox::GearState::InReverseGear: return "R";
    default: return Text(car.currentGear + 1);
    }
}

template<class... A> std::string Line(const char* name, std::string_view pattern, const A&... values)
{
    return Format("<color=#00FF00>{0}:</color> {1}\n", name, Format(pattern, values...));
}

std::string ReadOut(VOKA_CarController& car)
{
    const std::string gears = car.Gearbox() ? Text(car.Gearbox()->gearRatios.size() + 1) : std::string();
    std::string text = Format("<b>VEHICLE DEBUG INFO</b>\n<color=#FFFF00>{0}</color>\n\n", PlainNameOf(car));
    text += Line("Speed", "{0:F1} km/h", car.speed);
    text += Line("RPM", "{0:F0} / {1:F0}", car.engineRPM, car.maxEngineRPM);
    text += Line("Gear", "{0} / {1}", GearLabel(car), gears) + "\n";
    text += Line("Throttle", "{0:F2}", car.throttleInput_V);
    text += Line("Brake", "{0:F2}", car.brakeInput_V);
    text += Line("Steer", "{0:F2}", car.steerInput_V);
    text += Line("Handbrake", "{0:F2}", car.handbrakeInput_V) + "\n";
    text += Line("Slip Angle", "{0:F1}°", SlipAngleOf(car));
    text += Line("Engine Torque", "{0:F0} Nm", car.producedEngineTorque);
    if (car.Rigid()) text += Line("Velocity", "{0:F1} m/s", Length(car.Rigid()->Velocity()));
    return text + "\n<color=#AAAAAA>Press Tab to hide</color>";
}
} // namespace

void Bench::FillDropdown()
{
    std::vector<std::string> names;
    for (const Ref<Node>& original : vehiclePrefabs)
        names.push_back(Replaced(Replaced(original->name, "TARV_", ""), "_", " "));
    vehicleDropdown->SetOptions(std::move(names));
    Wire<&Bench::OnChosen>(vehicleDropdown, this);
}

void Bench::Frame()
{
    ReadKeys();
    UpdateDebugText();
}

void Bench::ReadKeys()
{
    for (int i = 0; i < std::min(GetVehicleCount(), 9); ++i)
        if (Keyboard::WentDown(KeyCode(int(KeyCode::Digit1) + i))) SpawnVehicle(i);
    if (Keyboard::WentDown(KeyCode::T)) SpawnPreviousVehicle();
    if (Keyboard::WentDown(KeyCode::Y)) SpawnNextVehicle();
    if (Keyboard::WentDown(KeyCode::R)) FlipVehicle();
    if (Keyboard::WentDown(KeyCode::H)) RepairVehicle();
    if (Keyboard::WentDown(KeyCode::K)) ToggleDamage();
    if (Keyboard::WentDown(KeyCode::Tab)) ToggleDebugInfo();
    if (Keyboard::WentDown(KeyCode::G)) ToggleTelemetry();
}

void Bench::ShowDebugInfo(bool show) { Show(debugPanel, show); }
void Bench::ToggleDebugInfo() { Show(debugPanel, debugPanel && !debugPanel->OwnActive()); }

void Bench::UpdateDebugText()
{
    if (!currentController || !debugPanel || !debugPanel->OwnActive()) return;
    if (!debugText) debugText = debugPanel->InTree<TextGraphic>(Which::All);
    Write(debugText, ReadOut(*currentController));
}
