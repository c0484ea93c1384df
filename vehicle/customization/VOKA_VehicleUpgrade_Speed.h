#pragma once
#include "vehicle/customization/UpgradeItem.h"

// Raises the vehicle's top speed.
class VOKA_VehicleUpgrade_Speed : public UpgradeItem {
public:
    int _speedLevel = 0;
    float defMaxSpeed = -1; // km/h, of the car as built
    float efficiency = 1.1f;

    int SpeedLevel() const { return _speedLevel; }
    void UpdateStats() override;
    void Restore() override;

    FIELDS(UpgradeItem, _speedLevel, defMaxSpeed, efficiency)

protected:
    int& StoredLevel() override { return _speedLevel; }
};
