#pragma once
#include "vehicle/customization/VOKA_UpgradeComponent.h"
#include <vector>

class VOKA_VehicleUpgrade_Paint;

// The colour of the body, and with it that of the spoilers.
class VOKA_VehicleUpgrade_PaintManager : public VOKA_UpgradeComponent {
public:
    std::vector<Ref<VOKA_VehicleUpgrade_Paint>> paints;
    Colour color;
    std::vector<Colour> defaultColors; // of each painter's material

    void Initialize() override;
    void Restore() override;
    void Paint(Colour color);
    void PaintWithoutSave(Colour color);

    void GetAllPainters(); // authoring: lists those below
    void SetDefaults() override;

    FIELDS(VOKA_UpgradeComponent, paints, color)
};
