#pragma once
#include "vehicle/core/VOKA_GenericComponent.h"
#include "vehicle/input_camera_hud/camera/VOKA_Camera.h"
#include <string>
#include <vector>

class Sprite;
class TextGraphic;
class UiRect;

// Swaps the player's vehicle for the demo vehicle that was picked, in the same place and at the same speed. It keeps
// one of each in a pool and prepares them all when the scene starts, behind a loading picture of its own.
class VOKA_Demo : public VOKA_GenericComponent {
public:
    using Vehicle = Ref<VOKA_CarController>;

    int selectedVehicleIndex = 0;
    VOKA_Camera::CameraMode cameraMode = VOKA_Camera::CameraMode::TPS; // after every spawn
    bool isNight = false;                                              // low beams on

    bool showLoadingIndicator = true;
    std::string loadingIndicatorTextString = "Loading vehicles...";
    std::string loadingIndicatorSubText = "This may take a moment";
    float loadingIndicatorMinDuration = 0.2f; // s
    float loadingIndicatorTimeout = 30;       // s, for the soft body of a spawned vehicle

    bool useVehiclePool = true, preWarmVehiclesOnStart = true;
    float warmUpTimeoutPerVehicle = 10; // s
    bool repairOnReuse = true;

    // State
    std::vector<Vehicle> pooledVehicles; // by the registry's index
    bool warmingUp = false;
    int warmUpDone = 0, warmUpTotal = 0;
    Ref<Node> loadingOverlay;
    Ref<UiRect> loadingSpinner;
    Ref<TextGraphic> loadingSubLabel;
    Ref<Sprite> spinnerSprite;
    bool spawnInProgress = false; // requests are ignored meanwhile

    bool IsWarmingUp() const { return warmingUp; }
    float WarmUpProgress() const; // 0..1

    void SelectVehicle(int index) { selectedVehicleIndex = index; }
    void Spawn();
    void SpawnRealtime(); // for all in the room
    void RestartScene();
    void Quit();

    void Started() override;
    void Frame() override;
    void Disabled() override;
    void Destroyed() override;

    FIELDS(VOKA_GenericComponent, selectedVehicleIndex, cameraMode, isNight, showLoadingIndicator,
           loadingIndicatorTextString, loadingIndicatorSubText, loadingIndicatorMinDuration, loadingIndicatorTimeout,
           useVehiclePool, preWarmVehiclesOnStart, warmUpTimeoutPerVehicle, repairOnReuse)

private:
    struct Place {
        Vec3 position;
        Quat heading;
    };

    Routine PreWarmRoutine();
    Routine WarmUp(Vehicle vehicle);
    Vec3 WarmUpPosition();
    bool PooledVehicleReady(int index) const;
    bool IsPooledVehicle(Vehicle vehicle) const;
    void EnsurePoolSize(int size);

    Routine SpawnWithIndicator();
    Routine SpawnRealtimeWithIndicator();
    Routine FinishIndicatorSpawn(Vehicle vehicle);
    Routine WaitForDeformationInitialization(Vehicle vehicle);
    Vehicle SpawnNow();
    Vehicle SpawnRealtimeNow();
    void ApplyCameraMode();
    Place PlayersPlace();
    void PutAway(Vehicle old);
    Vehicle TakeSelected(const std::vector<Vehicle>& templates, Vec3 position, Quat rotation);
    void LightUp(Vehicle vehicle) const;

    // VOKA_Demo_Overlay.cpp
    void ShowLoadingIndicator();
    void HideLoadingIndicator();
    void CreateLoadingIndicator();
    Ref<Sprite> GetSpinnerSprite();
};
