#pragma once
#include "vehicle/customization/UpgradeItem.h"

// Raises the brake torque of all axles.
class VOKA_VehicleUpgrade_Brake : public UpgradeItem {
public:
    int _brakeLevel = 0;
    float defBrake = -1; // N·m, of the front axle as built
    float efficiency = 1.2f;

    int BrakeLevel() const { return _brakeLevel; }
    void UpdateStats() override;
    void Restore() override; // of the front and the rear axle only

    FIELDS(UpgradeItem, _brakeLevel, defBrake, efficiency)

protected:
    int& StoredLevel() override { return _brakeLevel; }

private:
    bool HasAxles();
    void RememberOwn();
};
