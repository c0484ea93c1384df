#include "vehicle/core/VOKA_Settings.h"
#include "engine/core/Assets.h"

Ref<VOKA_Settings> VOKA_Settings::Instance() { return LoadAsset<VOKA_Settings>("VOKA_Settings"); }

const VOKA_BehaviorType* VOKA_Settings::SelectedBehaviorType() const
{
    if (!overrideBehavior || behaviorSelectedIndex < 0 || behaviorSelectedIndex >= int(behaviorTypes.size()))
        return nullptr;
    return &behaviorTypes[behaviorSelectedIndex];
}
