#pragma once
#include "vehicle/customization/CustomizationWidget.h"
#include <string>

class Image;
class Slider;
class TextGraphic;
class VOKA_VehicleUpgrade_UpgradeManager;

// Raises one performance level of the player's vehicle and shows what it brings.
class VOKA_UI_Upgrade : public CustomizationWidget {
public:
    enum class UpgradeClass { Engine, Handling, Brake, Speed };
    UpgradeClass upgradeClass = UpgradeClass::Engine;
    Ref<TextGraphic> levelText, statText;
    Ref<Slider> levelSlider;
    Ref<Image> previewFill; // the next level

    void OnClick();
    void RefreshUI(Ref<VOKA_VehicleUpgrade_UpgradeManager> manager);
    std::string GetStatText(Ref<VOKA_VehicleUpgrade_UpgradeManager> manager, int level);
    static std::string FormatStatValue(float value);

    void Enabled() override;

    FIELDS(CustomizationWidget, upgradeClass, levelText, levelSlider, previewFill, statText)

private:
    Ref<VOKA_VehicleUpgrade_UpgradeManager> Manager();
    int LevelOf(const VOKA_VehicleUpgrade_UpgradeManager& manager) const;
};
