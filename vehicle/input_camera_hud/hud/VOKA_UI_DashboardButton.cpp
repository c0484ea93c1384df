#include "vehicle/input_camera_hud/hud/VOKA_UI_DashboardButton.h"
#include "engine/ui/Control.h"
#include "vehicle/core/VOKA_CarController.h"
#include "vehicle/core/VOKA_Events.h"
#include "vehicle/core/VOKA_OtherAddons.h"
#include "vehicle/core/VOKA_SceneManager.h"
#include "vehicle/core/VOKA_Stability.h"
#include "vehicle/core/VOKA_TrailerAttacher.h"
#include "vehicle/core/VOKA_TrailerController.h"
#include "vehicle/effects/VOKA_Lights.h"
#include "vehicle/input_camera_hud/input/VOKA_InputManager.h"

#include <optional>

using Type = VOKA_UI_DashboardButton::ButtonType;
using Gears = VOKA_Gearbox::TransmissionType;
using Selector = VOKA_Gearbox::SemiAutomaticDNRPGear;

void VOKA_UI_DashboardButton::Enabled()
{
    CheckImage();
    VOKA_Events::OnVehicleChanged.Add<&VOKA_UI_DashboardButton::CheckImage>(this);
}
void VOKA_UI_DashboardButton::Disabled()
{
    VOKA_Events::OnVehicleChanged.Remove<&VOKA_UI_DashboardButton::CheckImage>(this);
}

void VOKA_UI_DashboardButton::Click(PointerEvent&)
{
    if (const Ref<Control> control = node->Get<Control>(); control && !control->IsInteractable()) return;
    Act();
    CheckImage();
}

void VOKA_UI_DashboardButton::Act()
{
    VOKA_InputManager& keys = *VOKA_InputManager::Instance();
    switch (buttonType) {
    case Type::StartEngine: return keys.StartEngine();
    case Type::StopEngine: return keys.StopEngine();
    case Type::ABS: return keys.ABS();
    case Type::ESP: return keys.ESP();
    case Type::TCS: return keys.TCS();
    case Type::Headlights: return keys.LowBeamHeadlights();
    case Type::LeftIndicator: return keys.IndicatorLeftlights();
    case Type::RightIndicator: return keys.IndicatorRightlights();
    case Type::HazardLights: return keys.Indicatorlights();
    case Type::GearUp: return keys.GearShiftUp();
    case Type::GearDown: return keys.GearShiftDown();
    case Type::ChangeCamera: return keys.ChangeCamera();
    case Type::SH:
    case Type::SteeringHelper: return keys.SteeringHelper();
    case Type::TractionHelper: return keys.TractionHelper();
    case Type::AngularDragHelper: return keys.AngularDragHelper();
    case Type::TrailAttachDetach: return DetachTrailer();
    case Type::AutomaticGear_D: return keys.AutomaticGear(Selector::D);
    case Type::AutomaticGear_N: return keys.AutomaticGear(Selector::N);
    case Type::AutomaticGear_R: return keys.AutomaticGear(Selector::R);
    case Type::AutomaticGear_P: return keys.AutomaticGear(Selector::P);
    case Type::GearToggle:
    case Type::GearToggleAutomatic: return keys.ToggleGear(Gears::Automatic);
    case Type::GearToggleDNRP: return keys.ToggleGear(Gears::Automatic_DNRP);
    case Type::GearToggleManual: return keys.ToggleGear(Gears::Manual);
    case Type::Options: return keys.Options();
    case Type::Low:
    case Type::Med:
    case Type::High:
    case Type::TurnHelper: return;
    }
}

static Ref<VOKA_TrailerAttacher> Hitch(VOKA_CarController& vehicle)
{
    const Ref<VOKA_OtherAddons> addons = vehicle.OtherAddonsManager();
    return addons ? addons->TrailAttacher() : nullptr;
}

void VOKA_UI_DashboardButton::DetachTrailer()
{
    const Ref<VOKA_CarController> vehicle = PlayerVehicle();
    const Ref<VOKA_TrailerAttacher> hitch = vehicle ? Hitch(*vehicle) : nullptr;
    if (hitch && hitch->attachedTrailer) hitch->attachedTrailer->DetachTrailer();
}

static std::optional<bool> StateOf(Type type, VOKA_CarController& vehicle) // none: unknown, or it has no state
{
    const Ref<VOKA_Stability> aids = vehicle.Stability();
    const Ref<VOKA_Lights> lamps = vehicle.Lights();
    const Ref<VOKA_Gearbox> gearbox = vehicle.Gearbox();
    const Ref<VOKA_TrailerAttacher> hitch = Hitch(vehicle);
    const auto aid = [&](bool VOKA_Stability::*on) { return aids ? std::optional((*aids).*on) : std::nullopt; };
    const auto gears = [&](Gears kind) {
        return gearbox ? std::optional(gearbox->transmissionType == kind) : std::nullopt;
    };
    switch (type) {
    case Type::ABS: return aid(&VOKA_Stability::ABS);
    case Type::ESP: return aid(&VOKA_Stability::ESP);
    case Type::TCS: return aid(&VOKA_Stability::TCS);
    case Type::SH:
    case Type::SteeringHelper: return aid(&VOKA_Stability::steeringHelper);
    case Type::TractionHelper: return aid(&VOKA_Stability::tractionHelper);
    case Type::AngularDragHelper: return aid(&VOKA_Stability::angularDragHelper);
    case Type::Headlights: return lamps ? std::optional(lamps->lowBeamHeadlights) : std::nullopt;
    case Type::TrailAttachDetach: return hitch ? std::optional(bool(hitch->attachedTrailer)) : std::nullopt;
    case Type::GearToggleAutomatic: return gears(Gears::Automatic);
    case Type::GearToggleDNRP: return gears(Gears::Automatic_DNRP);
    case Type::GearToggleManual: return gears(Gears::Manual);
    default: return {};
    }
}

void VOKA_UI_DashboardButton::CheckImage()
{
    const Ref<VOKA_CarController> vehicle = imageOn ? PlayerVehicle() : nullptr;
    if (!vehicle) return;
    if (const std::optional<bool> on = StateOf(buttonType, *vehicle)) Show(imageOn, *on);
}
