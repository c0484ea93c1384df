#include "vehicle/customization/VOKA_VehicleUpgrade_UpgradeManager.h"
#include "engine/core/Node.h"
#include "vehicle/customization/VOKA_CustomizationLoadout.h"
#include "vehicle/customization/VOKA_VehicleUpgrade_Brake.h"
#include "vehicle/customization/VOKA_VehicleUpgrade_Engine.h"
#include "vehicle/customization/VOKA_VehicleUpgrade_Handling.h"
#include "vehicle/customization/VOKA_VehicleUpgrade_Speed.h"

template<class T> Ref<T> VOKA_VehicleUpgrade_UpgradeManager::Item(Ref<T>& slot, const char* name)
{
    if (!slot) slot = node->InTree<T>(Which::All);
    if (!slot) slot = NewNode(name, node)->Add<T>();
    return slot;
}

Ref<VOKA_VehicleUpgrade_Engine> VOKA_VehicleUpgrade_UpgradeManager::Engine() { return Item(engine, "Engine"); }
Ref<VOKA_VehicleUpgrade_Brake> VOKA_VehicleUpgrade_UpgradeManager::Brake() { return Item(brake, "Brake"); }
Ref<VOKA_VehicleUpgrade_Handling> VOKA_VehicleUpgrade_UpgradeManager::Handling() { return Item(handling, "Handling"); }
Ref<VOKA_VehicleUpgrade_Speed> VOKA_VehicleUpgrade_UpgradeManager::Speed() { return Item(speed, "Speed"); }

int VOKA_VehicleUpgrade_UpgradeManager::EngineLevel() const { return engine ? engine->Level() : 0; }
int VOKA_VehicleUpgrade_UpgradeManager::BrakeLevel() const { return brake ? brake->Level() : 0; }
int VOKA_VehicleUpgrade_UpgradeManager::HandlingLevel() const { return handling ? handling->Level() : 0; }
int VOKA_VehicleUpgrade_UpgradeManager::SpeedLevel() const { return speed ? speed->Level() : 0; }

void VOKA_VehicleUpgrade_UpgradeManager::Initialize()
{
    const VOKA_CustomizationLoadout* const loadout = Loadout();
    if (!loadout) return;
    const auto start = [](auto item, int level) {
        item->SetLevel(level);
        item->Initialize();
    };
    start(Engine(), loadout->engineLevel);
    start(Brake(), loadout->brakeLevel);
    start(Handling(), loadout->handlingLevel);
    start(Speed(), loadout->speedLevel);
}

void VOKA_VehicleUpgrade_UpgradeManager::Restore()
{
    Engine()->Restore();
    Brake()->Restore();
    Handling()->Restore();
    Speed()->Restore();
}

template<class T> void VOKA_VehicleUpgrade_UpgradeManager::RaiseLevel(Ref<T> item)
{
    if (item->Level() >= UpgradeItem::highestLevel) return;
    item->SetLevel(item->Level() + 1);
    item->UpdateStats();
    KeepChoice();
}

void VOKA_VehicleUpgrade_UpgradeManager::UpgradeEngine() { RaiseLevel(Engine()); }
void VOKA_VehicleUpgrade_UpgradeManager::UpgradeBrake() { RaiseLevel(Brake()); }
void VOKA_VehicleUpgrade_UpgradeManager::UpgradeHandling() { RaiseLevel(Handling()); }
void VOKA_VehicleUpgrade_UpgradeManager::UpgradeSpeed() { RaiseLevel(Speed()); }

template<class T> static void SetLevelOf(Ref<T> item, int level)
{
    if (level > UpgradeItem::highestLevel) return;
    item->SetLevel(level);
    item->UpdateStats();
}

void VOKA_VehicleUpgrade_UpgradeManager::UpgradeEngineWithoutSave(int level) { SetLevelOf(Engine(), level); }
void VOKA_VehicleUpgrade_UpgradeManager::UpgradeBrakeWithoutSave(int level) { SetLevelOf(Brake(), level); }
void VOKA_VehicleUpgrade_UpgradeManager::UpgradeHandlingWithoutSave(int level) { SetLevelOf(Handling(), level); }
void VOKA_VehicleUpgrade_UpgradeManager::UpgradeSpeedWithoutSave(int level) { SetLevelOf(Speed(), level); }
