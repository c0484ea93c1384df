#include "game/core/TARV_Settings.h"
#include "game/core/TARV.h"
#include "game/core/TARV_ChangableWheels.h"
#include "game/core/TARV_PlayerVehicles.h"

// The look-up itself remembers what it found; a missing asset is looked for, and reported, at every access.
template<class T> static Ref<T> Required(const std::string& name)
{
    const Ref<T> asset = LoadAsset<T>(name);
    if (!asset)
        TARV::DebugLogError(name + " asset not found in Resources folder! Please ensure " + name +
                            ".asset exists at Resources/" + name + ".asset");
    return asset;
}

Ref<TARV_Settings> TARV_Settings::Instance() { return Required<TARV_Settings>("TARV_Settings"); }
Ref<TARV_PlayerVehicles> TARV_PlayerVehicles::Instance()
{
    return Required<TARV_PlayerVehicles>("TARV_PlayerVehicles");
}
Ref<TARV_ChangableWheels> TARV_ChangableWheels::Instance()
{
    return Required<TARV_ChangableWheels>("TARV_ChangableWheels");
}
