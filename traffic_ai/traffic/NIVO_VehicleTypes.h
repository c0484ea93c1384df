#pragma once
#include "engine/core/Fields.h"

// Which vehicles a lane lets in. The asset "NIVO_VehicleTypes" serves authoring.
class NIVO_VehicleTypes : public Asset {
public:
    enum class VehicleType : int32_t { Light, Medium, Heavy, Sedan, Taxi, Bus, Exotic, Van, Police };

    VehicleType vehicleType = VehicleType::Light;

    static Ref<NIVO_VehicleTypes> Instance(); // none when the asset is missing

    FIELDS(Asset, vehicleType)
};
