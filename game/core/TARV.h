#pragma once
#include "engine/core/Node.h"
#include <string>
#include <string_view>

class ATARV_Vehicle;
class TARV_MissionObjectivePosition;
class TARV_Player;
class TARV_UI_ChatPanel;
class VOKA_CarController;
enum class ChatVisibilityMode;

// Front door of the game: the player's saved state, the flow between scenes, traffic, kinds of cars, layers and the
// game's log. Each change of the saved state is written at once.
struct TARV {
    enum class MissionType { Checkpoint, Pursuit, Race, Trailblazer };

    // The game's log. Messages appear only when the settings enable debug messages.
    static void DebugLog(std::string_view message);
    static void DebugLogWarning(std::string_view message, const Object* context = nullptr);
    static void DebugLogError(std::string_view message, const Object* context = nullptr);

    // Saved state
    static std::string GetPlayerName();
    static void SetPlayerName(const std::string& playerName); // from 3 characters
    static bool IsLongEnoughName(std::string_view playerName);
    static int GetMoney();
    static void ChangeMoney(int amount); // may end below zero
    static int GetVehicle();             // place in TARV_PlayerVehicles
    static void SetVehicle(int vehicleIndex);
    static void UnlockVehicle(int vehicleIndex);
    static void LockVehicle(int vehicleIndex);
    static void UnlockAllVehicles();
    static void LockAllVehicles();
    static bool IsOwnedVehicle(int vehicleIndex);
    static int GetScene(); // that the garage starts
    static void SetScene(int sceneIndex);
    static bool GetShadows();
    static void SetShadows(bool state);
    static bool GetImageEffects();
    static void SetImageEffects(bool state);
    static float GetAudioVolume(); // 0..1
    static void SetAudioVolume(float volume);
    static float GetMusicVolume();
    static void SetMusicVolume(float volume);
    static float GetDrawDistance(); // m
    static void SetDrawDistance(float distance);
    static int GetShadowResolution(); // 0..3
    static void SetShadowResolution(int level);
    static int GetMaxRealtimeLights();
    static void SetMaxRealtimeLights(int count);
    static int GetAntialiasingMode(); // 0..2
    static void SetAntialiasingMode(int mode);
    static bool GetSoftShadows();
    static void SetSoftShadows(bool enabled);
    static bool GetAutoHandbrake();
    static void SetAutoHandbrake(bool enabled);
    static float GetTrafficDensity(); // 0..2
    static void SetTrafficDensity(float density);
    static bool GetPreferMultiplayer();
    static void SetPreferMultiplayer(bool prefer);
    static bool IsFirstGameplay();
    static void SetFirstGameplay(); // it is over
    static bool IsItemPurchased(const std::string& saveKey);
    static void PurchaseItem(const std::string& saveKey);
    static bool IsUpgradePurchased(const std::string& saveKey);
    static void PurchaseUpgrade(const std::string& saveKey);
    static void Save();
    static void Load();
    static void ResetGame(); // deletes the save and starts the scene again
    static void TellPlayer(const std::string& title, const std::string& text); // as soon as a screen can show it

    // Flow
    static bool IsMultiplayer(); // inside a room
    static void StartGameplayScene();
    static void PauseGame();
    static void ResumeGame();
    static void RestartGame();
    static void MainMenu();

    // Traffic
    static void DisableTrafficForAWhile();
    static void ToggleTrafficPermanently(bool state);

    // Cars
    static void RepairVehicle(Ref<TARV_Player> player);
    static bool IsLocalPlayerVehicle(Ref<ATARV_Vehicle> vehicle);
    static bool IsLocalPlayerVehicle(Ref<Node> object);
    static bool IsCopCar(Ref<VOKA_CarController> vehicle);
    static bool IsCopCar(Ref<Node> object);
    static bool IsClientCar(Ref<VOKA_CarController> vehicle); // another player's
    static bool IsClientCar(Ref<Node> object);
    static bool IsAICar(Ref<VOKA_CarController> vehicle); // neither police nor a player's
    static bool IsAICar(Ref<Node> object);

    // Content made while the game runs; none after an error
    static Ref<Node> CreateMission(const std::string& missionName, MissionType missionType);
    static Ref<Node> CreateCop(Ref<Node> copPrefab, Vec3 position, Quat rotation);
    static Ref<Node> CreateCop(Vec3 position);
    static Ref<TARV_MissionObjectivePosition> CreateMissionPosition(const std::string& positionName);
    static Ref<TARV_MissionObjectivePosition> CreateMissionPosition(Vec3 position, Quat rotation,
                                                                    const std::string& positionName);

    // Chat of a room
    static Ref<TARV_UI_ChatPanel> GetChatPanel();
    static void SetChatVisibilityMode(ChatVisibilityMode mode);
    static void ShowChat();
    static void HideChat();
    static void ToggleChatVisibility();

    // Layers by name
    static int GetLayerIndex(std::string_view layerName); // -1 none
    static bool LayerExists(std::string_view layerName);
    static void SetLayerRecursively(Ref<Node> obj, std::string_view layerName, bool recursive);
    static bool EnsureLayer(Ref<Node> obj, std::string_view layerName, bool recursive); // true: something moved
    static LayerMask GetLayerMask(std::string_view layerName);
    static bool IsOnLayer(Ref<Node> obj, std::string_view layerName);

    static inline float defaultTimeScale = -1; // remembered at the first pause or resume; -1 none yet
    static inline Ref<Node> trafficContainer;  // parent of the traffic cars
};
