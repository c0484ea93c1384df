#pragma once
#include "engine/math/Vec.h"
#include "game/core/ATARV_Manager.h"
#include "game/core/ITARV_CheckEditorError.h"

class TARV_Minimap_Camera;

enum class MinimapVehicleType { LocalPlayer, RemotePlayer, Cop, AI, Traffic };

// The map in the corner: its camera, and a sign for each vehicle.
class TARV_MinimapManager : public ATARV_Manager, public ITARV_CheckEditorError {
public:
    float height = 100; // m, of the camera above the player's car
    Vec3 positionOffset;
    int initialPoolSize = 5;

    static Ref<TARV_MinimapManager> Instance() { return FoundInScene<TARV_MinimapManager>(); }
    Ref<TARV_Minimap_Camera> MinimapCamera();
    std::vector<std::string> CheckErrors() override;

    FIELDS(ATARV_Manager, height, positionOffset, initialPoolSize)

private:
    Ref<TARV_Minimap_Camera> minimapCamera;
};
