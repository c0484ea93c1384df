#pragma once
#include "vehicle/customization/UpgradeItem.h"

// Strengthens the steering and the traction helper, which calm the car.
class VOKA_VehicleUpgrade_Handling : public UpgradeItem {
public:
    int _handlingLevel = 0;
    float defHandling = -1, defSteerHelper = -1; // strengths of the traction and the steering helper as built
    float efficiency = 1.2f;

    int HandlingLevel() const { return _handlingLevel; }
    void UpdateStats() override;
    void Restore() override;

    void Frame() override;

    FIELDS(UpgradeItem, _handlingLevel, defHandling, defSteerHelper, efficiency)

protected:
    int& StoredLevel() override { return _handlingLevel; }

private:
    bool HasStability();
};
