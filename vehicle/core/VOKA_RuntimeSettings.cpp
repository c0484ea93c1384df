#include "vehicle/core/VOKA_RuntimeSettings.h"
#include "engine/core/Assets.h"
#include "engine/core/Frame.h"
#include "vehicle/core/VOKA_GroundMaterials.h"
#include "vehicle/core/VOKA_Settings.h"
#include "vehicle/customization/VOKA_ChangableWheels.h"

namespace {

Ref<VOKA_Settings> settings;
Ref<VOKA_GroundMaterials> groundMaterials;
Ref<VOKA_ChangableWheels> changableWheels;

template<class T> Ref<T> CopyOnce(Ref<T>& copy)
{
    if (!copy) copy = CopyAsset(T::Instance());
    return copy;
}

AtStartFunction forget{[] { VOKA_RuntimeSettings::Clear(); }};

} // namespace

Ref<VOKA_Settings> VOKA_RuntimeSettings::VOKASettingsInstance() { return CopyOnce(settings); }

Ref<VOKA_GroundMaterials> VOKA_RuntimeSettings::VOKAGroundMaterialsInstance() { return CopyOnce(groundMaterials); }

Ref<VOKA_ChangableWheels> VOKA_RuntimeSettings::VOKAChangableWheelsInstance() { return CopyOnce(changableWheels); }

void VOKA_RuntimeSettings::Clear()
{
    settings = {};
    groundMaterials = {};
    changableWheels = {};
}
