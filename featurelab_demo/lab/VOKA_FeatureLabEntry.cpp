#include "featurelab_demo/lab/VOKA_FeatureLabEntry.h"
#include "engine/core/NumberText.h"
#include "vehicle/core/VOKA_CarController.h"
#include "vehicle/core/VOKA_RuntimeSettings.h"
#include "vehicle/core/VOKA_SceneManager.h"
#include "vehicle/input_camera_hud/camera/VOKA_Camera.h"

Ref<VOKA_CarController> VOKA_FeatureLabContext::V() const { return VOKA_SceneManager::Instance()->activePlayerVehicle; }
Ref<VOKA_Camera> VOKA_FeatureLabContext::Cam() const { return VOKA_SceneManager::Instance()->activePlayerCamera; }
Ref<VOKA_Settings> VOKA_FeatureLabContext::S() const { return VOKA_RuntimeSettings::VOKASettingsInstance(); }

bool VOKA_FeatureLabEntry::IsAvailable(const Context& context) const
{
    if (!context.V()) return false;
    if (!availability) return true;
    try {
        return availability(context);
    } catch (...) {
        return false;
    }
}

std::string VOKA_FeatureLabSlider::Shown(float value) const
{
    const std::string number = format == "F1" ? Fixed(value, 1) : Pattern(value, format);
    return unit.empty() ? number : number + " " + unit;
}
