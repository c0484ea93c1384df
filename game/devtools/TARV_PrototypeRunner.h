#pragma once
#include "engine/core/Node.h"
#include "game/core/ATARV_Component.h"

class VOKA_CarController;

// Puts vehicle templates on the road of a test scene, one at a time.
class TARV_PrototypeRunner : public ATARV_Component {
public:
    using VehicleSpawnedHandler = Event<Ref<VOKA_CarController>, int>; // none when the template has no controller

    Ref<Node> spawnPoint; // none: one is made, 1 m above the origin
    bool spawnOnStart = true;
    int defaultVehicleIndex = 0;
    std::vector<Ref<Node>> vehiclePrefabs;
    bool autoFindCamera = true; // the scene's rig follows each new vehicle

    VehicleSpawnedHandler OnVehicleSpawned;

    static Ref<TARV_PrototypeRunner> Instance() { return instance; } // may be none
    Ref<VOKA_CarController> CurrentVehicle() const { return currentVehicle; }
    int CurrentIndex() const { return currentIndex; }

    void SpawnVehicle(int index);
    void SpawnNext();
    void SpawnPrevious();
    void RepairVehicle();
    void FlipVehicle();             // upright, with its heading
    void SetTimeScale(float scale); // 0.1 to 2; the physics step follows

    void Created() override;
    void Started() override;
    void Destroyed() override;

    FIELDS(ATARV_Component, spawnPoint, spawnOnStart, defaultVehicleIndex, vehiclePrefabs, autoFindCamera)

private:
    static inline Ref<TARV_PrototypeRunner> instance;
    Ref<VOKA_CarController> currentVehicle;
    int currentIndex = 0;
    bool setTime = false; // SetTimeScale was called
};
