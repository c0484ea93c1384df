#pragma once
#include "engine/core/Object.h"

class VOKA_ChangableWheels;
class VOKA_GroundMaterials;
class VOKA_Settings;

// One copy of each settings asset for this run of the game: whatever the game changes vanishes with it.
struct VOKA_RuntimeSettings {
    static Ref<VOKA_Settings> VOKASettingsInstance();
    static Ref<VOKA_GroundMaterials> VOKAGroundMaterialsInstance();
    static Ref<VOKA_ChangableWheels> VOKAChangableWheelsInstance();

    static void Clear();   // the next read copies anew; components keep the copy that they have
    static void Restore(); // the copies hold what was shipped again, for all who have them
};
