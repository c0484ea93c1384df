#include "vehicle/customization/VOKA_UI_Upgrade.h"
#include "engine/core/NumberText.h"
#include "engine/math/Numbers.h"
#include "engine/ui/Graphic.h"
#include "engine/ui/Slider.h"
#include "engine/ui/TextGraphic.h"
#include "vehicle/core/VOKA_Axle.h"
#include "vehicle/core/VOKA_CarController.h"
#include "vehicle/core/VOKA_Engine.h"
#include "vehicle/core/VOKA_Stability.h"
#include "vehicle/customization/VOKA_Customizer.h"
#include "vehicle/customization/VOKA_VehicleUpgrade_Brake.h"
#include "vehicle/customization/VOKA_VehicleUpgrade_Engine.h"
#include "vehicle/customization/VOKA_VehicleUpgrade_Handling.h"
#include "vehicle/customization/VOKA_VehicleUpgrade_Speed.h"
#include "vehicle/customization/VOKA_VehicleUpgrade_UpgradeManager.h"

namespace {

float ShareOfNext(int level) { return Clamp01(float(level + 1) / UpgradeItem::highestLevel); }

struct Stat {
    float current, own, efficiency;
    const char* unit;
};

} // namespace

Ref<VOKA_VehicleUpgrade_UpgradeManager> VOKA_UI_Upgrade::Manager()
{
    const Ref<VOKA_Customizer> customizer = Customizer();
    return customizer ? customizer->UpgradeManager() : nullptr;
}

void VOKA_UI_Upgrade::Enabled() { RefreshUI(Manager()); }

void VOKA_UI_Upgrade::OnClick()
{
    const Ref<VOKA_VehicleUpgrade_UpgradeManager> manager = Manager();
    if (!manager) return;
    switch (upgradeClass) {
    case UpgradeClass::Engine: manager->UpgradeEngine(); break;
    case UpgradeClass::Handling: manager->UpgradeHandling(); break;
    case UpgradeClass::Brake: manager->UpgradeBrake(); break;
    case UpgradeClass::Speed: manager->UpgradeSpeed(); break;
    }
    RefreshUI(manager);
}

int VOKA_UI_Upgrade::LevelOf(const VOKA_VehicleUpgrade_UpgradeManager& manager) const
{
    switch (upgradeClass) {
    case UpgradeClass::Engine: return manager.EngineLevel();
    case UpgradeClass::Handling: return manager.HandlingLevel();
    case UpgradeClass::Brake: return manager.BrakeLevel();
    case UpgradeClass::Speed: return manager.SpeedLevel();
    }
    return 0;
}

void VOKA_UI_Upgrade::RefreshUI(Ref<VOKA_VehicleUpgrade_UpgradeManager> manager)
{
    if (!manager) return;
    const int level = LevelOf(*manager);
    if (levelText) levelText->SetText(std::to_string(level));
    if (levelSlider) {
        levelSlider->SetInteractable(false);
        levelSlider->SetRange(0, UpgradeItem::highestLevel);
        levelSlider->SetWholeNumbers(true);
        levelSlider->SetSilently(float(level));
    }
    if (previewFill) {
        previewFill->SetEnabled(level < UpgradeItem::highestLevel);
        previewFill->SetFill(ShareOfNext(level));
    }
    if (statText) statText->SetText(GetStatText(manager, level));
}

std::string VOKA_UI_Upgrade::GetStatText(Ref<VOKA_VehicleUpgrade_UpgradeManager> manager, int level)
{
    const Ref<VOKA_CarController> car = PlayerVehicle();
    if (!car || !manager) return {};

    Stat stat{};
    switch (upgradeClass) {
    case UpgradeClass::Engine:
        if (!car->Engine()) return {};
        stat = {car->Engine()->maximumTorqueAsNM, manager->Engine()->defEngine, manager->Engine()->efficiency, " Nm"};
        break;
    case UpgradeClass::Handling:
        if (!car->Stability()) return {};
        stat = {car->Stability()->tractionHelperStrength, manager->Handling()->defHandling,
                manager->Handling()->efficiency, ""};
        break;
    case UpgradeClass::Brake:
        if (!car->FrontAxle()) return {};
        stat = {car->FrontAxle()->maxBrakeTorque, manager->Brake()->defBrake, manager->Brake()->efficiency, " Nm"};
        break;
    case UpgradeClass::Speed:
        if (!car->Engine()) return {};
        stat = {car->Engine()->maximumSpeed, manager->Speed()->defMaxSpeed, manager->Speed()->efficiency, " km/h"};
        break;
    }

    const float base = stat.own > 0 ? stat.own : stat.current;
    float current = stat.current, next = base + (base * stat.efficiency - base) * ShareOfNext(level);
    if (upgradeClass == UpgradeClass::Handling && base > 0) {
        current = current / base * 100;
        next = next / base * 100;
        stat.unit = "%";
    }
    if (level >= UpgradeItem::highestLevel) return FormatStatValue(current) + stat.unit;
    return FormatStatValue(current) + " > " + FormatStatValue(next) + stat.unit;
}

std::string VOKA_UI_Upgrade::FormatStatValue(float value)
{
    return std::fabs(value) < 10 ? Fixed(value, 2) : std::to_string(RoundToInt(value));
}
