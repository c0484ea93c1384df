#pragma once
#include "vehicle/customization/UpgradeItem.h"

// Strengthens the steering and the traction helper. They calm the car, but cost it some of its speed in bends, so
// better tyres can come with them.
class VOKA_VehicleUpgrade_Handling : public UpgradeItem {
public:
    int _handlingLevel = 0;
    float defHandling = -1, defSteerHelper = -1; // strengths of the traction and the steering helper as built
    float efficiency = 1.2f;
    float tyres = 1;       // grip at the highest level, factor on the car's own
    float fittedTyres = 1; // that factor at the present level

    int HandlingLevel() const { return _handlingLevel; }
    void UpdateStats() override;
    void Restore() override;

    void Frame() override;

    FIELDS(UpgradeItem, _handlingLevel, defHandling, defSteerHelper, efficiency, tyres, fittedTyres)

protected:
    int& StoredLevel() override { return _handlingLevel; }

private:
    bool HasStability();
    void FitTyres();
};
