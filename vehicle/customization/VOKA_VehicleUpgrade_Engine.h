#pragma once
#include "vehicle/customization/UpgradeItem.h"

// Raises the engine's torque.
class VOKA_VehicleUpgrade_Engine : public UpgradeItem {
public:
    int _engineLevel = 0;
    float defEngine = -1; // N·m, of the car as built
    float efficiency = 1.15f;

    int EngineLevel() const { return _engineLevel; }
    void UpdateStats() override;
    void Restore() override;

    void Frame() override;

    FIELDS(UpgradeItem, _engineLevel, defEngine, efficiency)

protected:
    int& StoredLevel() override { return _engineLevel; }

private:
    bool HasEngine();
};
